/*
 * Joins the areas of the demo messenger into one flat object of operations. They are all built
 * over the same services, so a change made by one area is seen by the others. Every call to them
 * first takes over what other tabs have saved and then runs the operation. Areas wrapped in
 * `lateArea` import their module separately, while the rest are loaded together with this code.
 */
import type { Areas, MessengerApi } from '@/lib/messenger/api'
import { notReady } from '@/lib/messenger/not-ready'
import type { Profile } from '@/lib/messenger/records/person'
import { conversations } from './conversations'
import { onOthers } from './core/saved-state'
import { createServices, type DemoServices } from './core/services'
import { folders } from './folders'
import { lateArea } from './late-area'
import { messages } from './messages'
import { people } from './people'
import { stories } from './stories'
import { translations } from './translations'
import { typing } from './typing'

/** What an area leaves out answers as `notReady` does. */
const areas = (): { [Name in keyof Areas]: (services: DemoServices) => Partial<Areas[Name]> } => ({
  conversations,
  messages,
  media: lateArea('media', async () => (await import('./media')).media),
  typing,
  comments: lateArea('comments', async () => (await import('./comments')).comments),
  pins: lateArea('pins', async () => (await import('./pins')).pins),
  translations,
  topics: lateArea('topics', async () => (await import('./topics')).topics),
  channels: lateArea('channels', async () => (await import('./channels')).channels),
  postQueue: lateArea('postQueue', async () => (await import('./postQueue')).postQueue),
  scheduled: lateArea('scheduled', async () => (await import('./scheduled')).scheduled),
  admin: lateArea('admin', async () => (await import('./admin')).admin),
  invites: lateArea('invites', async () => (await import('./invites')).invites),
  people,
  // The two operations after the spread replace the late ones, so asking them doesn't load the
  // account module. Their answers must stay equal to those in that module.
  account: services => ({
    ...lateArea('account', async () => (await import('./account')).account)(services),
    // Asked while the list is painted.
    touchPresence: () => {},
    inviterPending: async () => false,
  }),
  stories,
  sky: lateArea('sky', async () => (await import('./sky')).sky),
  calls: lateArea('calls', async () => (await import('./calls')).calls),
  transcripts: lateArea('transcripts', async () => (await import('./transcripts')).transcripts),
  messageTranslate: lateArea(
    'messageTranslate',
    async () => (await import('./messageTranslate')).messageTranslate,
  ),
  games: lateArea('games', async () => (await import('./games')).games),
  stickers: lateArea('stickers', async () => (await import('./stickers')).stickers),
  gifs: lateArea('gifs', async () => (await import('./gifs')).gifs),
  folders,
  polls: lateArea('polls', async () => (await import('./polls')).polls),
  privacy: lateArea('privacy', async () => (await import('./privacy')).privacy),
  chatImport: lateArea('chatImport', async () => (await import('./chatImport')).chatImport),
  bots: lateArea('bots', async () => (await import('./bots')).bots),
})

export type LocalApi = MessengerApi & {
  /** Ends its timers. Call it before another object takes its place. */
  dispose(): void
}

/** The messenger without a server: a small world that lives in the page's storage and answers. */
export function createLocalApi(profile: Profile): LocalApi {
  // A copy, because account operations write the name, picture and id into the profile, and the
  // caller's object mustn't change with them.
  const services = createServices({ ...profile })
  // The names of all areas end up in one object, so they must be unique: of two equal names the
  // later area's operation would win.
  const built = Object.values(areas()).flatMap(area => Object.entries(area(services)))
  const operations = built.map(([name, run]) => [
    name,
    (...args: unknown[]) => {
      // Without this an operation could work on an older state and save it over what another tab
      // has changed.
      services.takeOthers()
      return (run as (...args: unknown[]) => unknown)(...args)
    },
  ])
  // Calls aren't enough: watchers must also hear of another tab's changes while nobody calls
  // anything here.
  const stopListening = onOthers(services.takeOthers)
  // Later sources win: `notReady` fills the gaps, the built operations cover it, and `mode` and
  // `dispose` come last.
  const api: LocalApi = Object.assign({}, notReady, Object.fromEntries(operations), {
    mode: 'demo',
    dispose() {
      stopListening()
      services.timers.end()
    },
  } satisfies Partial<LocalApi>)
  // Can only be set now, as the services exist before the area of comments is built from them.
  // Users of the services get the wrapped operation, which takes over other tabs' changes first.
  services.listComments = api.listComments
  return api
}
