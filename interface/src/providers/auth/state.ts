import type { AccountFace } from '@/lib/accounts/saved'
import { readStoredSession } from '@/lib/backend/session'
import type { Profile } from '@/lib/messenger/records/person'
import { sameValue } from '@/lib/same-value'
import { createStore, until } from '@/lib/store'
import { boundedWait } from '@/lib/timers'

export type AuthValue = {
  /** Nobody knows yet who is signed in. */
  loading: boolean
  /** Null while an account is being added, too. */
  profile: Profile | null
  /** Whose session has ended without a sign-out here. */
  ended: string | null
  /** Those that this device can open without an access code, newest first. */
  accounts: readonly AccountFace[]
  /** The Velmo ID of the account from which another one is being added. */
  addingFrom: string | null
  /** The account that is being switched to. */
  switchingTo: string | null
}

const nobody: AuthValue = {
  loading: false,
  profile: null,
  ended: null,
  accounts: [],
  addingFrom: null,
  switchingTo: null,
}

export const authState = createStore(nobody)

/** Known before their profile has loaded. */
export const personHere = () => readStoredSession()?.user.id

const LONGEST_ARRIVAL_MS = 10_000

/** After a sign-in: until the person's own screens can take over. False: their profile can't be had yet. */
export async function personShown(): Promise<boolean> {
  const shown = () => authState.get().profile !== null
  await boundedWait(until(authState, shown), LONGEST_ARRIVAL_MS)
  return shown()
}

/** What stays the same stays the same object, and then tells nobody. */
export function changeAuth(changes: Partial<AuthValue>) {
  const now = authState.get()
  const kept = Object.fromEntries(
    Object.entries(changes).filter(([name, value]) => !sameValue(now[name as keyof AuthValue], value)),
  )
  if (Object.keys(kept).length) authState.set({ ...now, ...kept })
}
