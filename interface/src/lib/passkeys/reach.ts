import { config } from '@/lib/config'
import { isDesktopApp } from '@/lib/desktop/desktop'

/** Where passkeys can be made and used, seen from this window. `browser`: not here, but in another browser or page. */
export type PasskeyReach = 'here' | 'desktop' | 'browser' | 'app'

type Window = { os: string; desktop: boolean; webAuthn: boolean; origin: string | null }

export function passkeyReach({ os, desktop, webAuthn, origin }: Window): PasskeyReach {
  if (os !== 'web') return 'app'
  if (desktop) return 'desktop'
  return webAuthn && origin !== null && config.passkeyOrigins.includes(origin) ? 'here' : 'browser'
}

const knowsPasskeys = () =>
  typeof PublicKeyCredential === 'function' &&
  typeof navigator.credentials?.create === 'function' &&
  typeof navigator.credentials.get === 'function'

export const currentPasskeyReach = (): PasskeyReach =>
  passkeyReach({
    os: 'web',
    desktop: isDesktopApp(),
    webAuthn: knowsPasskeys(),
    origin: globalThis.location?.origin ?? null,
  })

/** Whether the device itself can ask for a finger, a face or its own code. */
export const platformAuthenticatorReady = async (): Promise<boolean> => {
  try {
    return await PublicKeyCredential.isUserVerifyingPlatformAuthenticatorAvailable()
  } catch {
    return false
  }
}
