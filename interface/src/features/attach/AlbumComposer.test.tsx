// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import { I18nProvider, loadAllTexts } from '@/i18n/start'
import { AlbumComposer } from './AlbumComposer'

it('shows an album outside of chats too', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  // jsdom has no layout and no `ResizeObserver`, so an empty one stands in.
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      disconnect() {}
    },
  )
  // Opening and closing the dialog become no-ops, enough for its content to render.
  Object.assign(HTMLDialogElement.prototype, { showModal() {}, close() {} })
  await loadAllTexts()
  const root = createRoot(document.createElement('div'))
  const nothing = () => {}
  const album = (
    <AlbumComposer
      visible
      items={[{ uri: 'blob:lake', width: 4, height: 3 }]}
      takeCaption={() => 'The lake'}
      onCaption={nothing}
      onRemove={nothing}
      onMove={nothing}
      onReplace={nothing}
      onSend={nothing}
      onClose={nothing}
    />
  )
  // Only the texts are provided, no chat around it; that is the case under test.
  await act(async () => root.render(<I18nProvider>{album}</I18nProvider>))
  // Searches the whole document, because the root's own div is never attached to it.
  expect(document.querySelector('textarea')?.value).toBe('The lake')
  await act(async () => root.unmount())
})
