import { useEffect, useSyncExternalStore } from 'react'

const watch = (told: () => void) => {
  document.addEventListener('fullscreenchange', told)
  return () => document.removeEventListener('fullscreenchange', told)
}

const leave = () => {
  if (document.fullscreenElement) void document.exitFullscreen().catch(() => {})
}

/** The whole page over the whole display, until the view goes; null where the browser has none. */
export function useFullScreen() {
  const on = useSyncExternalStore(watch, () => document.fullscreenElement !== null)
  useEffect(() => leave, [])
  if (!document.fullscreenEnabled) return null
  return {
    on,
    toggle: () => (on ? leave() : void document.documentElement.requestFullscreen().catch(() => {})),
  }
}
