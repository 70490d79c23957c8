import { passedSince } from '@/lib/timers'

const KEPT = 8
const SLOW_MS = 900
const FRESH_MS = 120_000
const TIMEOUT_COUNTS_MS = 60_000

let timings: { at: number; ms: number }[] = []
let timedOutAt = Number.NEGATIVE_INFINITY

/** How long an ordinary read took. */
export function noteResponse(ms: number) {
  timings = [...timings, { at: Date.now(), ms }].slice(-KEPT)
}

export function noteTimeout() {
  timedOutAt = Date.now()
}

/** Whether answers take so long that background work should step back. */
export function slowLink(now = Date.now()): boolean {
  if (passedSince(timedOutAt, now) < TIMEOUT_COUNTS_MS) return true
  const recent = timings.filter(({ at }) => passedSince(at, now) < FRESH_MS).map(({ ms }) => ms)
  if (recent.length < 3) return false
  return recent.sort((a, b) => a - b)[recent.length >> 1]! > SLOW_MS
}
