// @vitest-environment jsdom
import { act, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import { I18nProvider, loadAllTexts, loadStartLanguage } from '@/i18n/start'
import { setDialogHost } from '@/lib/dialogs'
import type { MessengerApi } from '@/lib/messenger/api'
import { MessengerContext } from '@/providers/messenger/context'
import { DevicesScreen } from './DevicesScreen'

/**
 * Hoisted because vi.mock is moved above the imports, and its factories could not reach an
 * ordinary constant. The count is read at each call, so changing it later changes the next answer.
 */
const keys = vi.hoisted(() => ({ count: 1 }))
vi.mock('@/lib/passkeys/passkeys', () => ({ passkeyCount: async () => keys.count }))
const tellPasskeysRemoved = vi.hoisted(() => vi.fn())
vi.mock('@/features/account/entry', () => ({ tellPasskeysRemoved }))
vi.mock('@/ui/kit/Screen', () => ({ Screen: ({ children }: { children: ReactNode }) => children }))

const device = (id: string) => ({ id, device: 'mac', current: id === 'here', startedAt: '', seenAt: '' })

it('tells of the passkeys that went with the other devices', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  await loadStartLanguage()
  await loadAllTexts()
  let devices = [device('here'), device('there')]
  // Holds only the methods this test needs. The mode has to be online, or the screen would not
  // count passkeys at all.
  const api = {
    mode: 'online',
    listDevices: async () => devices,
    // Changes the device list and the passkey count in one go, so the count is 1 before the call
    // and 0 after it.
    async revokeOtherDevices() {
      devices = [device('here')]
      keys.count = 0
      return 1
    },
  } as Partial<MessengerApi> as MessengerApi
  const page = document.body.appendChild(document.createElement('div'))
  await act(async () =>
    createRoot(page).render(
      <I18nProvider>
        <MessengerContext value={api}>
          <DevicesScreen />
        </MessengerContext>
      </I18nProvider>,
    ),
  )
  // Answers each dialog by pressing its last choice, which this test relies on being the
  // confirmation.
  setDialogHost(({ choices }) => {
    choices.at(-1)?.onPress?.()
    return () => {}
  })
  const rows = () => [...page.querySelectorAll<HTMLElement>('[data-item]')]
  // Finds the row by its English wording, so the test depends on the language that was loaded.
  const others = () => rows().find(row => row.textContent?.includes('everywhere else'))
  await act(async () => others()!.click())
  // Polled, because several awaits lie between the click and this call.
  await expect.poll(() => tellPasskeysRemoved).toHaveBeenCalledWith(1, 0)
  expect(others()).toBe(undefined)
})
