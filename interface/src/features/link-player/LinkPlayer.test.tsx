// @vitest-environment jsdom
import { act, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import { I18nProvider, loadAllTexts } from '@/i18n/start'
import { config } from '@/lib/config'
import { LinkPlayer } from './LinkPlayer'

// Renders the children in place and only when visible, so an iframe in the page means that the
// player is showing.
vi.mock('@/ui/kit/AppModal', () => ({
  AppModal: ({ visible, children }: { visible: boolean; children: ReactNode }) => visible && children,
}))

/**
 * Mounts the player once and reports the frame's address, how often it closed and which pages it
 * opened. Clicks on anchors are recorded instead of followed.
 */
async function play(url: string | null) {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  await loadAllTexts()
  const pages: string[] = []
  const opened = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (
    this: HTMLAnchorElement,
  ) {
    pages.push(this.href)
  })
  // The check inside runs at the moment of closing and so proves the order: the player closes
  // before the page opens.
  const onClose = vi.fn(() => expect(opened).not.toHaveBeenCalled())
  const page = document.createElement('div')
  const root = createRoot(page)
  await act(async () =>
    root.render(
      <I18nProvider>
        <LinkPlayer url={url} page="https://example.com/shared" onClose={onClose} />
      </I18nProvider>,
    ),
  )
  // Read before unmounting, which empties the page.
  const frame = page.querySelector('iframe')?.src
  await act(async () => root.unmount())
  opened.mockRestore()
  return { frame, closed: onClose.mock.calls.length, pages }
}

const film = `https://www.${config.videoHost}/embed/abcdefghijk`

it('plays a known service, and sends everything else to the browser', async () => {
  expect(await play(film)).toEqual({ frame: `${film}?autoplay=1`, closed: 0, pages: [] })
  const refused = { frame: undefined, closed: 1, pages: ['https://example.com/shared'] }
  // A known player with an unexpected query, a foreign host and a script address must all end the
  // same way.
  for (const url of [`${film}?x=1`, 'https://evil.example/embed/abcdefghijk', 'javascript:alert(1)'])
    expect(await play(url)).toEqual(refused)
  // Null means that nothing plays, which is not a refusal: nothing closes or opens.
  expect(await play(null)).toEqual({ frame: undefined, closed: 0, pages: [] })
})
