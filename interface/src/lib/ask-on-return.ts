import { isHere, watchHere } from './here'
import { every, passedSince } from './timers'

const LOOK_EVERY_MS = 5000

/** Asks again when somebody comes back who was away for `absenceMs`, be it in another window or while all slept. */
export function askOnReturn(ask: () => void, absenceMs: number): () => void {
  let hereAt = Date.now()
  const look = () => {
    if (!isHere()) return
    const absence = passedSince(hereAt)
    hereAt = Date.now()
    if (absence >= absenceMs) ask()
  }
  const stops = [watchHere(look), every(LOOK_EVERY_MS, look)]
  return () => {
    for (const stop of stops) stop()
  }
}
