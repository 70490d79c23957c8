import { type ImgHTMLAttributes, useLayoutEffect, useRef } from 'react'

/**
 * An image that asks for its file once it stands on the page. React would ask while it still renders, when a
 * failure goes unheard, and then again: thirty rows with one broken address would each ask for themselves.
 */
export function Picture({ src, ...rest }: ImgHTMLAttributes<HTMLImageElement> & { src: string }) {
  const image = useRef<HTMLImageElement>(null)
  useLayoutEffect(() => {
    image.current!.src = src
  }, [src])
  return <img alt="" draggable={false} {...rest} ref={image} />
}
