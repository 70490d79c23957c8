// @vitest-environment jsdom
import { act, type ComponentProps } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import { PhotoImage } from './PhotoImage'

/**
 * `path` and `previewPath` name where things are stored, `url` and `preview` are the addresses
 * that end up in `src`.
 */
const photo = {
  path: 'a/1',
  url: 'https://e.x/1.jpg',
  previewPath: 'a/1.small',
  preview: 'https://e.x/s.jpg',
}

/**
 * Renders into an element that is never put in the document. Each `show` goes to the same root, so
 * the component keeps its state between calls, and `image` looks the element up afresh, since a
 * new address replaces it.
 */
function open() {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const page = document.createElement('div')
  const root = createRoot(page)
  const image = () => page.querySelector('img')!
  return {
    image,
    show: (props: ComponentProps<typeof PhotoImage>) => act(() => root.render(<PhotoImage {...props} />)),
    fire: (type: string) => act(() => image().dispatchEvent(new Event(type))),
  }
}

it('shows the preview, and the photo where that fails or the photo is wanted', () => {
  const { show, image, fire } = open()
  show(photo)
  expect(image().src).toBe(photo.preview)
  // The failure is remembered by the preview's path, "a/1.small", so the photo takes over, and
  // fades in because it isn't the first picture shown.
  fire('error')
  expect([image().src, image().className.includes('fades')]).toEqual([photo.url, true])
  // Another photo in the same place has a preview of its own to try.
  show({ ...photo, previewPath: 'a/2.small' })
  expect(image().src).toBe(photo.preview)
  show({ ...photo, full: true })
  expect(image().src).toBe(photo.url)
})

it('shows a photo without a preview at once, and tells its size', () => {
  const { show, image, fire } = open()
  const onSize = vi.fn()
  show({ url: photo.url, onSize })
  expect([image().src, image().className.includes('fades')]).toEqual([photo.url, false])
  // jsdom loads no pictures here, so both natural sizes are 0 and no size may be reported.
  fire('load')
  expect(onSize).not.toHaveBeenCalled()
  // Set on this very element, which stays because its address hasn't changed.
  vi.spyOn(image(), 'naturalWidth', 'get').mockReturnValue(800)
  vi.spyOn(image(), 'naturalHeight', 'get').mockReturnValue(600)
  fire('load')
  expect(onSize).toHaveBeenCalledExactlyOnceWith(800, 600)
})
