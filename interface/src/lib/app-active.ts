import { desktopWindowState, isDesktopApp, watchDesktopWindow } from './desktop/desktop'
import { createStore, useStore } from './store'
import { every, passedSince } from './timers'

const AGAIN_EVERY_MS = 60_000
const SPACING_MS = 5000

const visible = () => typeof document === 'undefined' || document.visibilityState === 'visible'

/** Whether the page can be seen; in the desktop app it always counts as seen. */
export const appActive = createStore(visible())

if (typeof document !== 'undefined')
  document.addEventListener('visibilitychange', () => appActive.set(visible()))

export const useAppActive = () => useStore(appActive)

/** The page can be seen, also when the person works in another window: worth keeping up to date. */
export const inForeground = () => appActive.get() && (!isDesktopApp() || desktopWindowState() === 'shown')

/** For what nobody tells of: asks again each minute while the page can be seen, and when somebody comes back to it. */
export function askWhileSeen(ask: () => void): () => void {
  let askedAt = Date.now()
  const again = () => {
    if (!inForeground() || passedSince(askedAt) < SPACING_MS) return
    askedAt = Date.now()
    ask()
  }
  const stops = [appActive.subscribe(again), watchDesktopWindow(again), every(AGAIN_EVERY_MS, again)]
  window.addEventListener('focus', again)
  return () => {
    for (const stop of stops) stop()
    window.removeEventListener('focus', again)
  }
}
