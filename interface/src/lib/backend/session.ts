import { config } from '@/lib/config'
import { parseUrl } from '@/lib/links/links'
import { storage } from '@/lib/storage/storage'

type Stored = { user?: { id?: string }; refresh_token?: string; velmo_keychain?: boolean }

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

export function readStoredSession() {
  const session = stored(authStorageKey())
  return session?.user?.id && session.refresh_token ? session : null
}

export function forgetStoredSession() {
  const key = authStorageKey()
  if (key) storage.remove(key)
}

/** What the client library keeps its session in. */
export const sessionStorage = {
  getItem: (key: string) => storage.get(key),
  removeItem: (key: string) => storage.remove(key),
  setItem(key: string, text: string) {
    // Or a refreshed session would be lost with the next reload, and its token is valid only once.
    if (!storage.set(key, text)) throw new Error('The session could not be stored: free some room')
  },
}

/** Where the accounts service knows a person by. */
export const velmoIdToEmail = (velmoId: string) =>
  `${velmoId.trim().toLowerCase().replace(/^@/, '')}@${config.accountsDomain}`
