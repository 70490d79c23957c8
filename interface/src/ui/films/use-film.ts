import { type RefObject, useEffect, useLayoutEffect } from 'react'
import { desktopWindowState, watchDesktopWindow } from '@/lib/desktop/desktop'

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

/** A film with sound rests while its window is closed into the tray, and then goes on. */
export function useRestInTray(film: RefObject<HTMLVideoElement | null>) {
  useEffect(() => {
    const node = film.current!
    let rests = false
    const look = () => {
      const hidden = desktopWindowState() === 'hidden'
      if (hidden && !node.paused) {
        rests = true
        node.pause()
      } else if (!hidden && rests) {
        rests = false
        playQuietly(node)
      }
    }
    look()
    // It may come only when the window is closed already.
    node.addEventListener('play', look)
    const stop = watchDesktopWindow(look)
    return () => {
      stop()
      node.removeEventListener('play', look)
    }
  }, [film])
}

/** Browsers may refuse before the person's first click; then the button is there. */
export const playQuietly = (film: HTMLVideoElement) => void film.play().catch(() => {})
