import { createStore } from '@/lib/store'

export type LockSnapshot = {
  /** The person uses the app lock. */
  on: boolean
  locked: boolean
  /** The content is hidden while the app is away. */
  covered: boolean
  /** A call on screen holds the lock open. */
  call: boolean
}

/** Nobody can set a passcode yet, so the lock is off; the app lock takes this module's place. */
export const lockSnapshot = createStore<LockSnapshot>({
  on: false,
  locked: false,
  covered: false,
  call: false,
})

/** Tells the start of each time that the app is locked. */
export function onLockEngaged(engaged: () => void): () => void {
  let { locked } = lockSnapshot.get()
  return lockSnapshot.subscribe(() => {
    const before = locked
    locked = lockSnapshot.get().locked
    if (locked && !before) engaged()
  })
}

/** The lock screen, inside a sheet. */
export const LockShield = () => null
/** What hides a sheet's content while the app is away. */
export const LockCover = () => null
