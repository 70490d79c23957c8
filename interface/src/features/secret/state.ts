import { backendClient } from '@/lib/backend/client'
import { createStore, useStore } from '@/lib/store'
import type { SecretEntry } from './engine/records'

export type SecretSnapshot = {
  /** The chats of this device are known. */
  ready: boolean
  supported: boolean
  /** They can't be opened now, which is tried again each minute. */
  failed: boolean
  /** Newest first. */
  entries: readonly SecretEntry[]
}

export const stopped: SecretSnapshot = { ready: false, supported: false, failed: false, entries: [] }

/** Without locks two tabs would use one key twice. */
export const secretSupported = () =>
  Boolean(backendClient && globalThis.indexedDB && globalThis.crypto?.subtle && globalThis.navigator?.locks)

export const secretState = createStore<SecretSnapshot>({ ...stopped, supported: secretSupported() })
export const useSecret = () => useStore(secretState)
