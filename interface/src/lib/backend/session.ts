import type { Session } from '@supabase/supabase-js'
import { config } from '@/lib/config'
import { parseUrl } from '@/lib/links/links'
import { storage } from '@/lib/storage/storage'

type Stored = Partial<Session> & { velmo_keychain?: boolean }

/** Where the session of the backend at this address is stored; null when the address has no host. */
export function sessionKeyOf(address: string): string | null {
  const label = parseUrl(address)?.hostname.split('.')[0]
  return label ? `sb-${label}-auth-token` : null
}

export const authStorageKey = () => sessionKeyOf(config.backendUrl)

const stored = (key: string | null): Stored | null => (key ? storage.getJson<Stored | null>(key, null) : null)

/** Whether somebody is signed in, whatever has become of the access token. */
export function holdsSession(key: string | null): boolean {
  const session = stored(key)
  return Boolean(session?.refresh_token) || session?.velmo_keychain === true
}

export function readStoredSession(): Session | null {
  const session = stored(authStorageKey())
  return session?.user?.id && session.refresh_token ? (session as Session) : null
}

export function forgetStoredSession() {
  const key = authStorageKey()
  if (key) storage.remove(key)
}

let doubt = () => {}

/** Hears when the server refuses something as if the session had ended. */
export function onSessionDoubt(hear: () => void) {
  doubt = hear
}
export const doubtSession = () => doubt()

let isUnwanted = (_session: string) => false
/** The library may still ask the server when a session is wanted no more: it isn't stored then. */
export const refuseSessions = (judge: typeof isUnwanted) => {
  isUnwanted = judge
}

/** What the client library keeps its session in. */
export const sessionStorage = {
  getItem: (key: string) => storage.get(key),
  removeItem: (key: string) => storage.remove(key),
  setItem(key: string, text: string) {
    // Or a refreshed session would be lost with the next reload, and its token is valid only once.
    if (isUnwanted(text)) throw new Error('session_unwanted')
    if (!storage.set(key, text)) throw new Error('no_room_for_session')
  },
}

/** Where the accounts service knows a person by. */
export const velmoIdToEmail = (velmoId: string) =>
  `${velmoId.trim().toLowerCase().replace(/^@/, '')}@${config.accountsDomain}`
