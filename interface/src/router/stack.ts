import { randomLetters } from '@/lib/random-letters'
import type { Params } from './params'
import { addressOf, isTab, lookOf, type Place, type RouteName, type TabRoute } from './routes'

/** One card on the stack. The tab shell is one card; it remembers what each tab was last opened with. */
export type Screen = Place & { key: string; tabs?: Partial<Record<TabRoute, Params>> }

/** From the bottom to the screen in front; never empty. */
export type Stack = readonly Screen[]

export function newScreen(place: Place): Screen {
  const screen = { ...place, key: randomLetters() }
  return isTab(place.route) ? { ...screen, tabs: { [place.route]: place.params } } : screen
}

/** The same card with another place in front. */
function turn(screen: Screen, place: Place): Screen {
  const { route, params } = besideList(screen, place)
  return { ...screen, route, params, ...(isTab(route) && { tabs: { ...screen.tabs, [route]: params } }) }
}

/** What was given; undefined takes a parameter away. */
const given = (params: Params): Params =>
  Object.fromEntries(Object.entries(params).filter(([, value]) => value !== undefined))

/** A tab keeps the chat beside its list, unless it is given another one or told to close it: `chat: undefined`. */
function besideList({ tabs }: Screen, { route, params }: Place): Place {
  if (!isTab(route) || 'chat' in params) return { route, params: given(params) }
  const { chat, topic, focus } = tabs?.[route] ?? {}
  return { route, params: given({ ...params, chat, topic, focus }) }
}

export const topOf = (stack: Stack): Screen => stack[stack.length - 1]!

const identity = ({ route, params }: Place) =>
  isTab(route) ? '(tabs)' : lookOf(route).identity && `${route}:${lookOf(route).identity!(route, params)}`

function findSame(stack: Stack, place: Place) {
  const wanted = identity(place)
  return wanted === undefined ? -1 : stack.findLastIndex(screen => identity(screen) === wanted)
}

/**
 * There is one tab shell, and whoever opens a tab goes back down to it. A chat that is open comes up again. What
 * is in front already stays: a second click opens no second screen.
 */
export function push(stack: Stack, place: Place): Stack {
  const top = topOf(stack)
  if (addressOf(top) === addressOf(place)) return stack
  const at = findSame(stack, place)
  const known = stack[at]
  if (!known) return [...stack, newScreen(place)]
  const turned = turn(known, place)
  if (known === top && addressOf(top) === addressOf(turned)) return stack
  const below = isTab(place.route) ? stack.slice(0, at) : stack.filter(screen => screen !== known)
  return [...below, turned]
}

/** Takes the screen in front away, and opens the other over what lies beneath. */
export function replace(stack: Stack, place: Place): Stack {
  const below = stack.slice(0, -1)
  const isFront = findSame(stack, place) === below.length
  if (isFront) return [...below, turn(topOf(stack), place)]
  return below.length ? push(below, place) : [newScreen(place)]
}

/** Down to the nearest screen of that name; without one the screen in front is replaced. */
export function dismissTo(stack: Stack, place: Place): Stack {
  const same = findSame(stack, place)
  const at = identity(place) === undefined ? stack.findLastIndex(({ route }) => route === place.route) : same
  return at < 0 ? replace(stack, place) : [...stack.slice(0, at), turn(stack[at]!, place)]
}

/** Changes parameters of the screen in front; undefined takes one away. */
export function setParams(stack: Stack, change: Params): Stack {
  const top = topOf(stack)
  const { route, params } = top
  return [...stack.slice(0, -1), turn(top, { route, params: { ...params, chat: params.chat, ...change } })]
}

const known = (route: RouteName) => lookOf(route) !== undefined

/** A stack that an older build of the page has left in the browser's history. */
export const isUsable = (stack: unknown): stack is Stack =>
  Array.isArray(stack) && stack.length > 0 && stack.every(screen => known(screen?.route))
