import { every } from '@/lib/timers'
import { lockSnapshot, noteAbsence } from './lock'

const LOOK_MS = 1000
const SLEPT_MS = 30_000

/** While the lock is on: a machine that sleeps with Velmo in front was left by its person. */
export function watchSleep(): () => void {
  let stop: (() => void) | null = null
  function look() {
    let lookedAt = Date.now()
    return every(LOOK_MS, () => {
      const before = lookedAt
      lookedAt = Date.now()
      if (lookedAt - before >= SLEPT_MS) noteAbsence(before)
    })
  }
  function follow() {
    const { enabled } = lockSnapshot.get()
    if (enabled === (stop !== null)) return
    stop?.()
    stop = enabled ? look() : null
  }
  follow()
  const unfollow = lockSnapshot.subscribe(follow)
  return () => {
    unfollow()
    stop?.()
  }
}
