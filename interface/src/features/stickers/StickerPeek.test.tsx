// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it } from 'vitest'
import { I18nProvider, loadAllTexts } from '@/i18n/start'
import protects from '@/ui/chat/Protected.module.css'
import { GuardedTexts } from '@/ui/text/guarded'
import { StickerPeek } from './StickerPeek'

// Both values run through the same steps: with the guard the words must sit in the guarded
// element, without it no such element may exist.
it.each([true, false])('keeps the words of a protected chat from being selected: %s', async on => {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })
  Object.assign(HTMLDialogElement.prototype, { showModal() {}, close() {} })
  await act(loadAllTexts)
  const page = document.body.appendChild(document.createElement('div'))
  const shown = createRoot(page)
  const peek = { stickers: ['velmi-cloud/facepalm'], body: 'Plain words', onClose() {}, onOpenPack() {} }
  await act(async () =>
    shown.render(
      <I18nProvider>
        <GuardedTexts value={on}>
          <StickerPeek {...peek} />
        </GuardedTexts>
      </I18nProvider>,
    ),
  )
  expect(document.body.textContent).toContain('Plain words')
  // The text must match exactly, so the guard wraps the words and nothing else. With false the
  // query finds null and the result is undefined.
  expect(document.querySelector(`.${protects.guarded}`)?.textContent).toBe(on ? 'Plain words' : undefined)
  // Takes the words out of the document, which the next run searches as a whole.
  await act(async () => shown.unmount())
})
