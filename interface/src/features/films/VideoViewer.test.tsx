// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import { I18nProvider, loadAllTexts } from '@/i18n/start'
import { VideoViewer } from './VideoViewer'

it('leaves the keys of the browser and the system alone', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  await loadAllTexts()
  Object.assign(HTMLDialogElement.prototype, { showModal() {}, close() {} })
  // Empty methods let the viewer mount and unmount without a real dialog or playback.
  Object.assign(HTMLMediaElement.prototype, { load() {}, pause() {} })
  const root = createRoot(document.createElement('div'))
  const viewer = <VideoViewer film={{ uri: 'blob:film' }} onClose={() => {}} />
  await act(async () => root.render(<I18nProvider>{viewer}</I18nProvider>))
  const takes = (more: KeyboardEventInit) => {
    // It must bubble from the slider up to the layer's handler, and be cancelable, or
    // `defaultPrevented` would stay false whatever the handler did.
    const event = new KeyboardEvent('keydown', { key: 'ArrowLeft', bubbles: true, cancelable: true, ...more })
    act(() => void document.querySelector('dialog input')!.dispatchEvent(event))
    return event.defaultPrevented
  }
  // The bare arrow is taken for seeking; with Alt or Meta the same key must pass through
  // untouched.
  expect([{}, { altKey: true }, { metaKey: true }].map(takes)).toEqual([true, false, false])
  await act(async () => root.unmount())
})
