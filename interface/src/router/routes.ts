import { chatScreenKey } from './chat-key'
import { type Params, textOf } from './params'

export type Look = {
  /** How the screen comes and goes; the default slides in from the right. */
  transition?: 'fade' | 'rise'
  /** On unless it says false. */
  backSwipe?: boolean
  /** Two screens with the same identity can't stand on the stack. */
  identity?: (route: string, params: Params) => string
}

const plain: Look = {}
const fade: Look = { transition: 'fade' }
const sheet: Look = { transition: 'rise' }
/** A document that stood on the stack twice would be written over by its older screen. */
const paper: Look = { identity: (_route, { id }) => textOf(id) }

/** Every screen by the name of its route file: `[id]` is a parameter, `(tabs)` adds nothing to the address. */
export const routes = {
  index: fade,
  '(tabs)/chats': fade,
  '(tabs)/people': fade,
  '(tabs)/calls': fade,
  '(tabs)/browse': fade,
  '(tabs)/space': fade,
  '(tabs)/settings': fade,
  'chat/[id]': { identity: chatScreenKey },
  'call/[id]': fade,
  'new-group': sheet,
  profile: sheet,
  invite: sheet,
  browser: sheet,
  'mini-app': { ...sheet, backSwipe: false },
  'u/[id]': fade,
  'story/[author]': fade,
  'c/[handle]': fade,
  'c/[handle]/[post]': fade,
  'j/[token]': fade,
  'g/[game]': { ...fade, backSwipe: false },
  'g/index': plain,
  'channel-type/[id]': plain,
  'invites/[id]': plain,
  'requests/[id]': plain,
  'new-channel': sheet,
  'comments/[id]': plain,
  'secret/[id]': plain,
  'person/[id]': plain,
  'about/[id]': plain,
  'manage/[id]': plain,
  'members/[id]': plain,
  'bans/[id]': plain,
  'media/[id]': plain,
  share: plain,
  'rights/[id]': plain,
  'stats/[id]': plain,
  'post-queue/[id]': plain,
  'scheduled/[id]': plain,
  'import/index': plain,
  'import/[id]': plain,
  'suggest/[id]': plain,
  'handle/[id]': plain,
  mod: plain,
  sounds: plain,
  reactions: plain,
  blocked: plain,
  'bots/index': plain,
  'bots/[id]': plain,
  licenses: plain,
  devices: plain,
  passkeys: plain,
  badge: plain,
  sky: plain,
  wallpaper: plain,
  appearance: plain,
  'tabs-edit': plain,
  'feed-tabs': plain,
  recovery: plain,
  password: plain,
  passcode: plain,
  restore: plain,
  settings: plain,
  'settings-notifications': plain,
  'settings-privacy': plain,
  'settings-chats': plain,
  'settings-data': plain,
  workspace: plain,
  'space-list': plain,
  'sheet/[id]': paper,
  'note/[id]': paper,
  'file-view': plain,
  contacts: plain,
  'space-publish': plain,
  '+not-found': fade,
} satisfies Record<string, Look>

export type RouteName = keyof typeof routes
export type TabRoute = Extract<RouteName, `(tabs)/${string}`>

export const routeNames = Object.keys(routes) as RouteName[]
export const lookOf = (route: RouteName): Look => routes[route]
export const isTab = (route: RouteName): route is TabRoute => route.startsWith('(tabs)/')

type PathOf<Name> = Name extends 'index'
  ? '/'
  : Name extends `${infer Folder}/index`
    ? `/${Folder}`
    : `/${Name & string}`
type Filled<Path> = Path extends `${infer Start}[${string}]${infer Rest}`
  ? `${Start}${string}${Filled<Rest>}`
  : Path

/** A route as it is written in the table: `/chat/[id]`, `/(tabs)/chats`, `/`. */
type RoutePath = PathOf<Exclude<RouteName, '+not-found'>>

/** For tabs with a chat beside their list. */
type Beside = {
  /** The chat there, at a topic and a message if given. */
  chat?: string
  topic?: string
  focus?: string
  /** Opens a conversation, at a topic and a message if given. */
  open?: string
  openTopic?: string
  openFocus?: string
  /** The handle of a channel to look into. */
  preview?: string
}

/** What other screens hand to a screen through its address, where that is fixed. */
type Handed = {
  '/(tabs)/chats': Beside & {
    /** Puts a text into the search field. */
    q?: string
  }
  '/(tabs)/browse': Beside
}

export type RouteHref =
  | { pathname: Exclude<RoutePath, keyof Handed>; params?: Params }
  | { [Path in keyof Handed]: { pathname: Path; params?: Handed[Path] } }[keyof Handed]
/** Where to go: `{ pathname: '/chat/[id]', params: { id } }`, or a text when nothing has to be filled in. */
export type Href = Filled<RoutePath> | RouteHref

export type Place = { route: RouteName; params: Params }

function routeNamed(path: string): RouteName | undefined {
  const name = path.slice(1) || 'index'
  return [name, `${name}/index`].find(each => Object.hasOwn(routes, each)) as RouteName | undefined
}

export function placeOf(href: Href): Place {
  const { pathname, params = {} } = typeof href === 'string' ? { pathname: href } : href
  const route = routeNamed(pathname)
  return route ? { route, params } : placeAt(pathname)
}

const partsOf = (path: string) =>
  path.split('/').filter(part => part && part !== 'index' && !part.startsWith('('))

const patterns = routeNames
  .filter(route => route !== '+not-found')
  .map(route => ({ route, parts: partsOf(route) }))

const nameIn = (part: string) => (part.startsWith('[') ? part.slice(1, -1) : null)

function decode(text: string) {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

/** The screen of a page address, path and query. Where two screens share one, it is the tab's. */
export function placeAt(address: string): Place {
  const [path = '', search = ''] = address.split(/\?(.*)/s)
  const query = new URLSearchParams(search)
  const parts = partsOf(path)
  const found = patterns.find(
    ({ parts: wanted }) =>
      wanted.length === parts.length && wanted.every((part, at) => nameIn(part) || part === parts[at]),
  )
  if (!found) return { route: '+not-found', params: { address } }
  const params: Params = {}
  for (const name of new Set(query.keys())) {
    const values = query.getAll(name)
    params[name] = values.length > 1 ? values : values[0]
  }
  found.parts.forEach((part, at) => {
    const name = nameIn(part)
    if (name) params[name] = decode(parts[at]!)
  })
  return { route: found.route, params }
}

/** The page address of a screen. */
export function addressOf({ route, params }: Place): string {
  if (route === '+not-found') return textOf(params.address)
  const query = new URLSearchParams()
  const inPath = new Set<string>()
  const path = partsOf(route).map(part => {
    const name = nameIn(part)
    if (!name) return part
    inPath.add(name)
    return encodeURIComponent(textOf(params[name]))
  })
  for (const [name, value] of Object.entries(params)) {
    if (inPath.has(name) || value === undefined) continue
    for (const each of [value].flat()) query.append(name, each)
  }
  const search = query.toString()
  return `/${path.join('/')}${search && `?${search}`}`
}
