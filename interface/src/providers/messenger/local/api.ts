import type { MessengerApi } from '@/lib/messenger/api'
import { notReady } from '@/lib/messenger/not-ready'
import type { Profile } from '@/lib/messenger/records/person'
import { account } from './account'
import { admin } from './admin'
import { calls } from './calls'
import { channels } from './channels'
import { comments } from './comments'
import { conversations } from './conversations'
import { createServices } from './core/services'
import { folders } from './folders'
import { media } from './media'
import { messages } from './messages'
import { messageTranslate } from './messageTranslate'
import { people } from './people'
import { polls } from './polls'
import { privacy } from './privacy'
import { scheduled } from './scheduled'
import { stories } from './stories'
import { transcripts } from './transcripts'
import { translations } from './translations'
import { typing } from './typing'

export type LocalApi = MessengerApi & {
  /** Ends its timers. Call it before another object takes its place. */
  dispose(): void
}

/**
 * The messenger without a server. With `demo` it holds a small world that lives in the page's storage and answers;
 * without, it is an empty account that keeps nothing.
 */
export function createLocalApi(profile: Profile, { demo = true } = {}): LocalApi {
  const services = createServices(profile, demo)
  return {
    ...notReady,
    ...conversations(services),
    ...messages(services),
    ...media(services),
    ...polls(services),
    ...typing(services),
    ...translations(),
    ...messageTranslate(),
    ...transcripts(),
    ...comments(),
    ...channels(services),
    ...admin(services),
    ...people(services),
    ...account(services),
    ...privacy(services),
    ...scheduled(services),
    ...stories(),
    ...calls(services),
    ...folders(),
    mode: 'demo',
    placeholder: !demo,
    dispose: services.timers.end,
  }
}
