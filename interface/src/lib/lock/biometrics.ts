import { lockSnapshot, publishLock } from './lock'
import { keepConfig, lockRecords } from './records'

// No platform here has a fingerprint or a face to unlock with.
export const canUseBiometrics = async () => false
export const biometryKind = async () => 'any' as const
export const autoBiometricsDue = () => false
export const enableBiometrics = async (_prompt: string) => false

export async function disableBiometrics() {
  const { config } = lockRecords()
  if (config) keepConfig({ ...config, bio: null })
  publishLock()
}

/** A record from a device that had one gives it up. */
export async function unlockWithBiometrics(_prompt: string): Promise<'busy' | 'reset'> {
  const { locked, lockedOut } = lockSnapshot.get()
  if (!lockRecords().config?.bio || !locked || lockedOut) return 'busy'
  await disableBiometrics()
  publishLock({ bioReset: true })
  return 'reset'
}
