// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it } from 'vitest'
import { ReactionFace } from './ReactionChip'
import { StickerBubble } from './StickerBubble'

it('a sticker that doesn’t load shows its emoji until the network is back', async () => {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })
  // It needn't be attached to the document, as the events below are dispatched on the pictures
  // themselves.
  const page = document.createElement('div')
  const root = createRoot(page)
  await act(async () =>
    root.render(
      <>
        <StickerBubble id="dragons/hello" emoji="👋" />
        <ReactionFace sticker="dragons/love" emoji="❤️" />
      </>,
    ),
  )
  // Looked up anew at each call, because the pictures are taken out after the error and come back
  // as new elements.
  const pictures = () => page.querySelectorAll('img')
  expect([pictures().length, page.textContent]).toEqual([2, ''])
  await act(async () => {
    for (const picture of pictures()) picture.dispatchEvent(new Event('error'))
  })
  expect([pictures().length, page.textContent]).toEqual([0, '👋❤️'])
  // Goes to the window, and both components must answer it without being given new props.
  await act(async () => dispatchEvent(new Event('online')))
  expect([pictures().length, page.textContent]).toEqual([2, ''])
  await act(async () => root.unmount())
})
