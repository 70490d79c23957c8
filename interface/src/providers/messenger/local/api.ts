import type { Areas, MessengerApi } from '@/lib/messenger/api'
import { notReady } from '@/lib/messenger/not-ready'
import type { Profile } from '@/lib/messenger/records/person'
import { lateArea } from '@/providers/messenger/late-area'
import { account } from './account'
import { bots } from './bots'
import { calls } from './calls'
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
import { people } from './people'
import { pins } from './pins'
import { postQueue } from './postQueue'
import { privacy } from './privacy'
import { stickers } from './stickers'
import { stories } from './stories'
import { topics } from './topics'
import { translations } from './translations'
import { typing } from './typing'

type Area<Name extends keyof Areas> = (services: DemoServices) => Partial<Areas[Name]>

const late =
  <Name extends keyof Areas>(name: Name, load: () => Promise<Area<Name>>): Area<Name> =>
  services =>
    lateArea(
      name,
      async () => {
        const make = await load()
        // Its timers would run on beside those of the next object.
        if (services.timers.ended()) throw new Error('not_ready')
        return make(services)
      },
      { before: services.takeOthers },
    )

/** What an area leaves out answers as `notReady` does. */
const areas = (): { [Name in keyof Areas]: Area<Name> } => ({
  conversations,
  messages,
  media,
  typing,
  comments,
  pins,
  translations,
  topics,
  channels: late('channels', async () => (await import('./channels')).channels),
  postQueue,
  scheduled: late('scheduled', async () => (await import('./scheduled')).scheduled),
  admin: late('admin', async () => (await import('./admin')).admin),
  invites,
  people,
  account,
  stories,
  calls,
  transcripts: late('transcripts', async () => (await import('./transcripts')).transcripts),
  messageTranslate: late(
    'messageTranslate',
    async () => (await import('./messageTranslate')).messageTranslate,
  ),
  games,
  stickers,
  gifs,
  folders,
  polls: late('polls', async () => (await import('./polls')).polls),
  privacy,
  chatImport,
  bots,
})

export type LocalApi = MessengerApi & {
  /** Ends its timers. Call it before another object takes its place. */
  dispose(): void
}

/** The messenger without a server: a small world that lives in the page's storage and answers. */
export function createLocalApi(profile: Profile): LocalApi {
  const services = createServices(profile)
  const built = Object.values(areas()).flatMap(area => Object.entries(area(services)))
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
    dispose() {
      stopListening()
      services.timers.end()
    },
  } satisfies Partial<LocalApi>)
}
