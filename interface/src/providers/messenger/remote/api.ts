import type { BackendClient } from '@/lib/backend/client'
import type { MessengerApi } from '@/lib/messenger/api'
import { notReady } from '@/lib/messenger/not-ready'
import type { Profile } from '@/lib/messenger/records/person'
import type { Remote } from './core/remote'

// So a demo ships nothing of what is laid together here.
const demoBuild = import.meta.env.PROD && !import.meta.env.VELMO_BACKEND_URL

/** The messenger on the backend for a signed-in person; null without a client. */
export function createRemoteApi(db: BackendClient, me: Profile): MessengerApi
export function createRemoteApi(db: BackendClient | null, me: Profile): MessengerApi | null
export function createRemoteApi(db: BackendClient | null, me: Profile): MessengerApi | null {
  if (demoBuild || !db) return null
  const _remote: Remote = { db, me }
  return {
    ...notReady,
    mode: 'online',
  }
}
