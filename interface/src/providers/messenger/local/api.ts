import type { Areas, MessengerApi } from '@/lib/messenger/api'
import { notReady } from '@/lib/messenger/not-ready'
import type { Profile } from '@/lib/messenger/records/person'
import { account } from './account'
import { admin } from './admin'
import { bots } from './bots'
import { calls } from './calls'
import { channels } from './channels'
import { chatImport } from './chatImport'
import { comments } from './comments'
import { conversations } from './conversations'
import { onOthers } from './core/saved-state'
import { createServices, type DemoServices } from './core/services'
import { folders } from './folders'
import { games } from './games'
import { gifs } from './gifs'
import { invites } from './invites'
import { media } from './media'
import { messages } from './messages'
import { messageTranslate } from './messageTranslate'
import { people } from './people'
import { pins } from './pins'
import { polls } from './polls'
import { postQueue } from './postQueue'
import { privacy } from './privacy'
import { scheduled } from './scheduled'
import { stickers } from './stickers'
import { stories } from './stories'
import { topics } from './topics'
import { transcripts } from './transcripts'
import { translations } from './translations'
import { typing } from './typing'

/** What an area leaves out answers as `notReady` does. */
const areas: { [Name in keyof Areas]: (services: DemoServices) => Partial<Areas[Name]> } = {
  conversations,
  messages,
  media,
  typing,
  comments,
  pins,
  translations,
  topics,
  channels,
  postQueue,
  scheduled,
  admin,
  invites,
  people,
  account,
  stories,
  calls,
  transcripts,
  messageTranslate,
  games,
  stickers,
  gifs,
  folders,
  polls,
  privacy,
  chatImport,
  bots,
}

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
  const built = Object.values(areas).flatMap(area => Object.entries(area(services)))
  const operations = built.map(([name, run]) => [
    name,
    (...args: unknown[]) => {
      services.takeOthers()
      return (run as (...args: unknown[]) => unknown)(...args)
    },
  ])
  const stopListening = onOthers(services.takeOthers)
  return Object.assign({}, notReady, Object.fromEntries(operations), {
    mode: 'demo',
    placeholder: !demo,
    dispose() {
      stopListening()
      services.timers.end()
    },
  } satisfies Partial<LocalApi>)
}
