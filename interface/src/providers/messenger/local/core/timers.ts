/*
 * Wraps one-shot and repeating timers so that a single `end()` stops those still registered. A
 * one-shot drops its registration as it fires; a repeating one keeps it until stopped.
 */
import { every, later } from '@/lib/timers'

/** Timers that end together. `before` runs before each turn. */
export function createTimers(before: () => void) {
  const stops = new Set<() => void>()
  let ended = false

  function own(start: (forget: () => void) => () => void) {
    // `stop` is assigned further down, so `start` must return before anything calls `forget`.
    const forget = () => void stops.delete(stop)
    const end = start(forget)
    const stop = () => {
      forget()
      end()
    }
    stops.add(stop)
    return stop
  }

  return {
    later: (ms: number, run: () => void) =>
      own(forget =>
        later(ms, () => {
          forget()
          before()
          run()
        }),
      ),
    every: (ms: number, run: () => void) =>
      own(() =>
        every(ms, () => {
          before()
          run()
        }),
      ),
    ended: () => ended,
    end() {
      ended = true
      for (const stop of [...stops]) stop()
    },
  }
}
