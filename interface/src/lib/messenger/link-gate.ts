export const CONNECTING_AFTER_MS = 2000
export const QUIET_MS = 8000
export const RETRY_STEPS_MS = [1000, 2000, 4000, 8000, 15_000, 30_000] as const

type LinkView = {
  failing: boolean
  connecting: boolean
  offline: boolean
  /** When it will look different without another failure. */
  changesAt?: number
}

/** Turns a row of failures into what a person should see of them: nothing at first, then that it is connecting. */
export function createLinkGate() {
  let streak = 0
  let since = 0
  return {
    /** Counts a failed request that began at `start`. */
    fail(start: number, now: number) {
      if (!streak) since = Math.min(start, now)
      streak += 1
    },
    ok() {
      streak = 0
      since = 0
    },
    streak: () => streak,
    view(now: number): LinkView {
      if (!streak) return { failing: false, connecting: false, offline: false }
      const elapsed = now - since
      const connecting = elapsed >= CONNECTING_AFTER_MS
      const offline = elapsed >= QUIET_MS
      const changesAt = offline ? undefined : since + (connecting ? QUIET_MS : CONNECTING_AFTER_MS)
      return { failing: true, connecting, offline, changesAt }
    },
    /** How long to wait before the next try; a little by chance, so that not everybody comes back at once. */
    retryIn(random = Math.random): number {
      const step = Math.min(Math.max(streak, 1), RETRY_STEPS_MS.length) - 1
      return Math.round(RETRY_STEPS_MS[step]! * (1 + 0.2 * random()))
    },
  }
}
