/** Seconds away from the app until it locks. */
export const AUTO_LOCK_OPTIONS = [0, 60, 300, 3600, 18_000] as const
export type AutoLock = (typeof AUTO_LOCK_OPTIONS)[number]
export const DEFAULT_AUTO_LOCK: AutoLock = 60

export const PASSCODE_MIN = 4
export const PASSCODE_MAX = 6

/** The lock is on exactly while such a record is stored. */
export type LockConfig = {
  digits: number
  autoLock: AutoLock
  /** Hash of the token that a fingerprint or a face would unlock with; no platform here has one. */
  bio: string | null
}

export const asAutoLock = (value: unknown): AutoLock =>
  AUTO_LOCK_OPTIONS.find(option => option === value) ?? DEFAULT_AUTO_LOCK

export function readConfig(text: string | null): LockConfig | null {
  try {
    const { v, digits, autoLock, bio } = JSON.parse(text || '{}')
    if (v !== 1 || !Number.isInteger(digits) || digits < PASSCODE_MIN || digits > PASSCODE_MAX) return null
    const hash = typeof bio === 'string' && /^[\da-f]{128}$/.test(bio) ? bio : null
    return { digits, autoLock: asAutoLock(autoLock), bio: hash }
  } catch {
    return null
  }
}

export const writeConfig = ({ digits, autoLock, bio }: LockConfig) =>
  JSON.stringify({ v: 1, digits, autoLock, bio })

/** Whoever set the clock back while away finds the app locked. */
export const dueOnReturn = (autoLock: AutoLock, leftAt: number | null, now: number) =>
  leftAt !== null && (now < leftAt || now - leftAt >= autoLock * 1000)
