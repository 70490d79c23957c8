// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import { I18nProvider, loadStartLanguage } from '@/i18n/start'
import { askConfirm, notice, openDialog } from '@/lib/dialogs'
import { passArea } from '@/lib/messenger/account-scope'
import { FocusContext } from '@/router/router'
import { DialogHost } from './DialogHost'

it('drops questions about the account that was left, tells a dialog that another one replaces it, and waits for calls', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  Object.assign(HTMLDialogElement.prototype, { showModal() {}, close() {} })
  await loadStartLanguage()
  const root = createRoot(document.createElement('div'))
  const open = () => [...document.querySelectorAll('[aria-modal]')].map(({ ariaLabel }) => ariaLabel)
  const draw = (inCall: boolean) =>
    act(async () =>
      root.render(
        <I18nProvider>
          <FocusContext value={!inCall}>
            <DialogHost />
          </FocusContext>
        </I18nProvider>,
      ),
    )
  await draw(false)
  await act(async () => passArea('ann'))
  await act(async () => askConfirm('Delete?', '', { label: 'Yes' }))
  expect(open()).toEqual(['Delete?'])
  await act(async () => passArea('bob'))
  expect(open()).toEqual([])
  await act(async () => notice('Signed out'))
  await act(async () => passArea('ann'))
  expect(open()).toEqual(['Signed out'])

  const onReplaced = vi.fn()
  const onClose = vi.fn()
  let close = () => {}
  const ask = (title: string) =>
    act(async () => {
      close = openDialog({ title, copy: '', choices: [{ label: 'Yes' }], onClose, onReplaced })
    })
  await ask('First')
  await ask('Second')
  expect([open(), onReplaced.mock.calls.length]).toEqual([['Second'], 1])
  await act(async () => close())
  await ask('Third')
  expect([open(), onReplaced.mock.calls.length, onClose.mock.calls.length]).toEqual([['Third'], 1, 0])
  await draw(true)
  expect([open(), onClose.mock.calls.length]).toEqual([[], 0])
  await draw(false)
  expect(open()).toEqual(['Third'])
  await draw(true)
  await act(async () => void openDialog({ title: 'No microphone', copy: '', choices: [], ofCall: true }))
  expect(open()).toEqual(['No microphone'])
  await act(async () => root.unmount())
  passArea(null)
})
