import { desktopWindowState, watchDesktopWindow } from '@/lib/desktop/desktop'

/** The desktop window's page always counts as visible, a browser's page has no window state: one of them tells. */
const isAway = () => document.visibilityState === 'hidden' || desktopWindowState() !== 'shown'

/**
 * Whether the person has left the app, as the lock sees it: a window behind others or minimised counts, one that
 * only lost the keyboard doesn't. Calls ring by other rules.
 */
export function watchAway(changed: (away: boolean) => void): () => void {
  const tell = () => changed(isAway())
  const stopWindow = watchDesktopWindow(tell)
  document.addEventListener('visibilitychange', tell)
  return () => {
    stopWindow()
    document.removeEventListener('visibilitychange', tell)
  }
}
