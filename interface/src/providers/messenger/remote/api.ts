import type { BackendClient } from '@/lib/backend/client'
import type { MessengerApi } from '@/lib/messenger/api'
import { notReady } from '@/lib/messenger/not-ready'
import type { Profile } from '@/lib/messenger/records/person'
import { account } from './account'
import { calls } from './calls'
import { channels } from './channels'
import { comments } from './comments'
import { conversations } from './conversations'
import type { Remote } from './core/remote'
import { folders } from './folders'
import { media } from './media'
import { messages } from './messages'
import { people } from './people'
import { pins } from './pins'
import { polls } from './polls'
import { privacy } from './privacy'
import { topics } from './topics'
import { translations } from './translations'
import { typing } from './typing'

// So a demo ships nothing of what is laid together here.
const demoBuild = import.meta.env.PROD && !import.meta.env.VELMO_BACKEND_URL

/** The messenger on the backend for a signed-in person; null without a client. */
export function createRemoteApi(db: BackendClient, me: Profile): MessengerApi
export function createRemoteApi(db: BackendClient | null, me: Profile): MessengerApi | null
export function createRemoteApi(db: BackendClient | null, me: Profile): MessengerApi | null {
  if (demoBuild || !db) return null
  const remote: Remote = { db, me }
  return {
    ...notReady,
    ...account(remote),
    ...calls(remote),
    ...channels(remote),
    ...comments(remote),
    ...conversations(remote),
    ...folders(remote),
    ...media(remote),
    ...messages(remote),
    ...people(remote),
    ...pins(remote),
    ...polls(remote),
    ...privacy(remote),
    ...topics(remote),
    ...translations(remote),
    ...typing(remote),
    mode: 'online',
  }
}
