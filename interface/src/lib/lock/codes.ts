/*
 * Checks a typed passcode against the stored hash and sets a new one. Both paths let the screen
 * draw, then read the records afresh, since another tab may have changed them, and publish the
 * lock's state once the records are written. Wrong codes add to a stored count of failures, which
 * can impose a wait or a lockout before the next code is even compared.
 */
import { secureRandomBytes } from '@/lib/crypto/random'
import { pause } from '@/lib/timers'
import { type AutoLock, asAutoLock } from './config'
import { afterFailure, lockedOut, NO_FAILURES, waitLeft } from './failures'
import { publishLock, resetAppLock } from './lock'
import { moment } from './moment'
import { hashPasscode, validPasscode, verifyPasscode } from './passcode'
import { keepFailures, keepPasscode, lockRecords, readRecords, readVerifier } from './records'

type CodeCheck = 'ok' | 'wrong' | 'wait' | 'locked-out' | 'error'

/**
 * Null lets the check go on. A lockout is tested before a wait and also locks the app.
 */
function refusal(): CodeCheck | null {
  const { failures } = lockRecords()
  if (lockedOut(failures)) {
    publishLock({ locked: true })
    return 'locked-out'
  }
  if (!waitLeft(failures, moment())) return null
  publishLock()
  return 'wait'
}

/** `unlock`: a right code also opens the app. Wrong ones count in all tabs together. */
export async function checkPasscode(code: string, { unlock }: { unlock: boolean }): Promise<CodeCheck> {
  // The last dot shows first.
  await pause(0)
  readRecords()
  if (!lockRecords().config) {
    publishLock()
    return 'ok'
  }
  const refused = refusal()
  if (refused) return refused

  let verifier: string | null
  try {
    verifier = readVerifier()
  } catch {
    // A verifier that can't be read says nothing about the code, so no failure is counted.
    return 'error'
  }
  if (verifier === null) {
    resetAppLock()
    return 'ok'
  }
  if (verifyPasscode(code, verifier)) {
    keepFailures(NO_FAILURES)
    publishLock(unlock ? { locked: false, bioReset: false } : {})
    return 'ok'
  }
  keepFailures(afterFailure(lockRecords().failures, moment()))
  // Read again, so that the failure just stored decides whether this was the last try.
  const out = lockedOut(lockRecords().failures)
  publishLock(out ? { locked: true } : {})
  return out ? 'locked-out' : 'wrong'
}

/** Turns the lock on or changes its code; the app stays as open as it is. Fails with "storage" and changes nothing. */
export async function setPasscode(code: string, autoLock?: AutoLock) {
  if (!validPasscode(code)) throw new RangeError('bad passcode')
  await pause(0)
  readRecords()
  const { config } = lockRecords()
  const verifier = hashPasscode(code, secureRandomBytes(16))
  const next = {
    digits: code.length,
    autoLock: asAutoLock(autoLock ?? config?.autoLock),
    bio: config?.bio ?? null,
  }
  const kept = keepPasscode(verifier, next)
  // Only a stored code clears the failures; otherwise the old code and its count stay.
  if (kept) keepFailures(NO_FAILURES)
  publishLock()
  if (!kept) throw new Error('storage')
}
