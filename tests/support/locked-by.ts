import { hashPasscode } from '@/lib/lock/passcode'

/** What the page's storage holds of an app lock with this code. */
export const lockedBy = (code: string, autoLock: number, fails = 0) => ({
  'velmo.lock.config': JSON.stringify({ v: 1, digits: code.length, autoLock, bio: null }),
  'velmo.lock.hash': hashPasscode(code, new Uint8Array(16)),
  ...(fails && { 'velmo.lock.fails': JSON.stringify({ fails, at: 1 }) }),
})
