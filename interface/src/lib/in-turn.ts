import { later } from './timers'

const lines = new Map<string, Promise<unknown>>()

/** Work of one name runs one after the other, in all tabs where the browser can see to it. */
export function inTurn<T>(name: string, work: () => Promise<T>): Promise<T> {
  const locks = globalThis.navigator?.locks
  if (locks) return locks.request(name, work) as Promise<T>
  const turn = (lines.get(name) ?? Promise.resolve()).then(work, work)
  lines.set(name, turn)
  return turn
}

/** Runs `hold` with the lock, or `giveUp` once others have kept it for so long. */
export function waitForLock(name: string, ms: number, hold: () => Promise<unknown>, giveUp: () => void) {
  let waits = true
  const once = (run: () => unknown) => () => {
    if (!waits) return
    waits = false
    return run()
  }
  const leave = once(giveUp)
  // In a busy page the signal may come before the browser has the request, which then stays.
  later(ms, leave)
  navigator.locks.request(name, { signal: AbortSignal.timeout(ms) }, once(hold)).catch(leave)
}
