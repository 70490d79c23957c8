import { type RefObject, useLayoutEffect } from 'react'

/** Plays an address as long as the element is on the page, and then gives its player back: browsers have only so many. */
export function useFilmSource(film: RefObject<HTMLVideoElement | null>, address: string) {
  useLayoutEffect(() => {
    const node = film.current!
    node.src = address
    return () => {
      node.pause()
      node.removeAttribute('src')
      node.load()
    }
  }, [film, address])
}

/** Browsers may refuse before the person's first click; then the button is there. */
export const playQuietly = (film: HTMLVideoElement) => void film.play().catch(() => {})
