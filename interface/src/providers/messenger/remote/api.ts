/*
 * Puts the online messenger together for one client and one profile. Every area gets the same
 * `remote`, and its operations are laid over those of `notReady`. Conversations, folders, people
 * and typing are part of the first load; the other areas are handed to `late` with a dynamic
 * import each, so that the bundler can keep them in chunks of their own.
 */
import type { BackendClient } from '@/lib/backend/client'
import type { MessengerApi } from '@/lib/messenger/api'
import { notReady } from '@/lib/messenger/not-ready'
import type { Profile } from '@/lib/messenger/records/person'
import { late } from '@/providers/messenger/late-area'
import { conversations } from './conversations'
import { flags } from './core/flags'
import type { Remote } from './core/remote'
import { showStickersOf } from './core/stickers'
import { folders } from './folders'
import { people } from './people'
import { typing } from './typing'

// So a demo ships nothing of what is laid together here.
const demoBuild = import.meta.env.PROD && !import.meta.env.VELMO_BACKEND_URL

/** The messenger on the backend for a signed-in person; null without a client. */
export function createRemoteApi(db: BackendClient, me: Profile): MessengerApi
/**
 * Whoever may have no client gets the type with null and has to check for it.
 */
export function createRemoteApi(db: BackendClient | null, me: Profile): MessengerApi | null
export function createRemoteApi(db: BackendClient | null, me: Profile): MessengerApi | null {
  // Vite fills in `import.meta.env` while building, so in a demo this condition is settled by then
  // and the imports below it can be dropped as dead code.
  if (demoBuild || !db) return null
  const remote: Remote = { db, me }
  // Works outside the returned object and runs on each creation, before any area is built.
  showStickersOf(db)
  // Later spreads win, so `notReady` has to stay first; further down it would cover areas that are
  // built.
  return {
    ...notReady,
    ...late('account', async () => (await import('./account')).account(remote)),
    ...late('admin', async () => (await import('./admin')).admin(remote)),
    ...late('bots', async () => (await import('./bots')).bots(remote)),
    ...late('calls', async () => (await import('./calls')).calls(remote)),
    ...late('channels', async () => (await import('./channels')).channels(remote)),
    ...late('chatImport', async () => (await import('./chatImport')).chatImport(remote)),
    ...late('comments', async () => (await import('./comments')).comments(remote)),
    ...conversations(remote),
    ...folders(remote),
    ...late('gifs', async () => (await import('./gifs')).gifs(remote)),
    ...late('games', async () => (await import('./games')).games(remote)),
    ...late('invites', async () => (await import('./invites')).invites(remote)),
    ...late('media', async () => (await import('./media')).media(remote)),
    ...late('messages', async () => (await import('./messages')).messages(remote)),
    ...late('messageTranslate', async () => (await import('./messageTranslate')).messageTranslate(remote)),
    ...people(remote),
    ...late('pins', async () => (await import('./pins')).pins(remote)),
    ...late('polls', async () => (await import('./polls')).polls(remote)),
    ...late('postQueue', async () => (await import('./postQueue')).postQueue(remote)),
    ...late('privacy', async () => (await import('./privacy')).privacy(remote)),
    ...late('scheduled', async () => (await import('./scheduled')).scheduled(remote)),
    ...late('sky', async () => (await import('./sky')).sky(remote)),
    ...late('stickers', async () => (await import('./stickers')).stickers(remote)),
    ...late('stories', async () => (await import('./stories')).stories(remote)),
    ...late('topics', async () => (await import('./topics')).topics(remote)),
    ...late('transcripts', async () => (await import('./transcripts')).transcripts(remote)),
    ...late('translations', async () => (await import('./translations')).translations(remote)),
    ...typing(remote),
    // Read at each call rather than once, so a flag that changes after creation is still seen.
    canHideMessages: () => flags.hideMessages,
    mode: 'online',
  }
}
