/*
 * Timers, returns to the app and changes of the window all lead to one `tell`, which alone decides
 * whether a call goes out.
 */
import { appActive } from '@/lib/app-active'
import { desktopWindowState, watchDesktopWindow } from '@/lib/desktop/desktop'
import type { MessengerApi } from '@/lib/messenger/api'
import { createAlarms, every } from '@/lib/timers'

const FIRST_MS = 2500
const EVERY_MS = 45_000
const APART_MS = 10_000
const RETURN_MS = 4000

/** Keeps the person online for others, but for a window that is hidden in the tray. The answer ends it. */
export function tellPresence(api: Pick<MessengerApi, 'touchPresence'>): () => void {
  const alarms = createAlarms()
  // Lets the first call through, whatever the clock says.
  let toldAt = Number.NEGATIVE_INFINITY
  let before = desktopWindowState()

  function tell() {
    // A call dropped here isn't made up for; the next timer or event tries again.
    if (desktopWindowState() === 'hidden' || performance.now() - toldAt < APART_MS) return
    toldAt = performance.now()
    api.touchPresence()
  }

  alarms.set('first', FIRST_MS, tell)
  const stops = [
    every(EVERY_MS, tell),
    appActive.subscribe(() => {
      if (!appActive.get()) return
      alarms.stop('return')
      alarms.set('return', RETURN_MS, tell)
    }),
    watchDesktopWindow(state => {
      // Only leaving the tray tells at once; going from background to shown doesn't.
      if (before === 'hidden' && state !== 'hidden') tell()
      before = state
    }),
    alarms.stopAll,
  ]
  return () => {
    for (const stop of stops) stop()
  }
}
