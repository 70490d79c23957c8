import type { LockMoment } from './moment'

/** Wrong codes in a row that cost no wait before them; the last of them starts the first wait. */
export const FREE_TRIES = 5
/** From then on no code is accepted. */
export const LOCKOUT_FAILS = 15

const WAIT_STEPS_MS = [30_000, 60_000, 300_000, 900_000, 1_800_000, 3_600_000]
const MOST_FAILS = 1000

/** Wrong codes since the last right one. `left` is the wait still to go at `mono` in the page run `run`. */
export type LockFailures = { fails: number; at: number } & (
  | { run: string; mono: number; left: number }
  | { run?: undefined }
)

export const NO_FAILURES: LockFailures = { fails: 0, at: 0 }

export function waitFor(fails: number): number {
  if (fails < FREE_TRIES) return 0
  return WAIT_STEPS_MS[fails - FREE_TRIES] ?? WAIT_STEPS_MS.at(-1)!
}

export const lockedOut = ({ fails }: LockFailures) => fails >= LOCKOUT_FAILS
export const triesLeft = ({ fails }: LockFailures) => Math.max(0, FREE_TRIES - fails)

/** A wait of another run stands still until this run takes it over: nobody gets through it by closing the page. */
export function waitLeft(failures: LockFailures, { wall, mono, run }: LockMoment): number {
  const full = waitFor(failures.fails)
  if (failures.run === undefined) {
    // Who sets the clock back starts anew.
    return wall < failures.at ? full : Math.max(0, failures.at + full - wall)
  }
  const passed = failures.run === run ? Math.max(0, mono - failures.mono) : 0
  return Math.min(full, Math.max(0, failures.left - passed))
}

export const afterFailure = ({ fails }: LockFailures, { wall, mono, run }: LockMoment): LockFailures => ({
  fails: fails + 1,
  at: wall,
  run,
  mono,
  left: waitFor(fails + 1),
})

/** The same record with its wait measured now, by this run's clock. */
export function checkpointFailures(failures: LockFailures, now: LockMoment): LockFailures {
  const { fails, at, run } = failures
  if (!waitFor(fails)) return failures
  const from = run === undefined ? now.wall : at
  return { fails, at: from, run: now.run, mono: now.mono, left: waitLeft(failures, now) }
}

/** Nothing usable counts as no failures. */
export function readFailures(text: string | null): LockFailures {
  try {
    const { fails, at, run, mono, left } = JSON.parse(text || '{}')
    if (!Number.isInteger(fails) || fails < 0 || !Number.isFinite(at)) return NO_FAILURES
    const counted = { fails: Math.min(fails, MOST_FAILS), at }
    const timed =
      run && typeof run === 'string' && Number.isFinite(mono) && Number.isFinite(left) && left >= 0
    return timed ? { ...counted, run, mono, left: Math.min(left, waitFor(fails)) } : counted
  } catch {
    return NO_FAILURES
  }
}
