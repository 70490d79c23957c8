import { createStore, useStore } from '@/lib/store'
import type { SecretEntry } from './engine/records'
import { secretSupported } from './supported'

type SecretSnapshot = {
  /** The chats of this device are known. */
  ready: boolean
  supported: boolean
  /** They can't be opened now, which is tried again each minute. */
  failed: boolean
  /** Whose they are, once they are known. */
  userId?: string
  /** Newest first. */
  entries: readonly SecretEntry[]
}

export const stopped: SecretSnapshot = { ready: false, supported: false, failed: false, entries: [] }

export const secretState = createStore<SecretSnapshot>({ ...stopped, supported: secretSupported() })
export const useSecret = () => useStore(secretState)
