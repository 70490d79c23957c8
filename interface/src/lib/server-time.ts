import { createStore } from './store'

/** Another one once the time was found to be wrong. Without a server it is this device's. */
export const serverClock = createStore(() => Date.now())

/**
 * What time it is for everybody, in ms since 1970. Whatever ends, counts down or says how long ago something was goes
 * by it: many computers' clocks are minutes off, and people turn them.
 */
export const serverNow = () => serverClock.get()()

/** The same as the server writes it. */
export const serverNowIso = () => new Date(serverNow()).toISOString()

/** When this was called, asked once an answer has come: at a start the first one tells the time. */
export function momentNow(): () => number {
  const at = performance.now()
  return () => serverNow() - (performance.now() - at)
}
