import { type ImgHTMLAttributes, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { onNetworkBack } from '@/lib/net-wake'

/**
 * An image that asks for its file once it stands on the page. React would ask while it still renders, when a
 * failure goes unheard, and then again: thirty rows with one broken address would each ask for themselves.
 * One that didn't load leaves its place empty until the network is back, where browsers draw a torn picture.
 */
export function Picture({
  src,
  style,
  onError,
  ...rest
}: ImgHTMLAttributes<HTMLImageElement> & { src: string }) {
  const image = useRef<HTMLImageElement>(null)
  const [missing, miss] = useState<string>()
  const isMissing = missing === src
  useLayoutEffect(() => {
    if (!isMissing) image.current!.src = src
  }, [src, isMissing])
  useEffect(() => (isMissing ? onNetworkBack(() => miss(undefined)) : undefined), [isMissing])
  return (
    <img
      alt=""
      draggable={false}
      {...rest}
      ref={image}
      style={isMissing ? { ...style, visibility: 'hidden' } : style}
      onError={event => {
        miss(src)
        onError?.(event)
      }}
    />
  )
}
