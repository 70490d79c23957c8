import type { BackendClient } from '@/lib/backend/client'
import type { Profile } from '@/lib/messenger/records/person'

/** What every area stands on: the client, and who is signed in on it. */
export type Remote = { db: BackendClient; me: Profile }
