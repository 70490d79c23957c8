let last = 0

/** The time in milliseconds, but never the same twice and never backwards: ids are made of it. */
export function uniqueNow(): number {
  last = Math.max(Date.now(), last + 1)
  return last
}

/** Moves the clock past a time that restored ids already hold. */
export function passTime(ms: number) {
  if (ms > last) last = ms
}
