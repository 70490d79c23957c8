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
const turn = (screen: Screen, { route, params }: Place): Screen => ({
  ...screen,
  route,
  params,
  ...(isTab(route) && { tabs: { ...screen.tabs, [route]: params } }),
})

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
  if (addressOf(topOf(stack)) === addressOf(place)) return stack
  const at = findSame(stack, place)
  const known = stack[at]
  if (!known) return [...stack, newScreen(place)]
  const below = isTab(place.route) ? stack.slice(0, at) : stack.filter(screen => screen !== known)
  return [...below, turn(known, place)]
}

export function replace(stack: Stack, place: Place): Stack {
  const at = findSame(stack, place)
  return at < 0 ? [...stack.slice(0, -1), newScreen(place)] : [...stack.slice(0, at), turn(stack[at]!, place)]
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
  const params = { ...top.params, ...change }
  for (const name in change) if (change[name] === undefined) delete params[name]
  return [...stack.slice(0, -1), turn(top, { route: top.route, params })]
}

const known = (route: RouteName) => lookOf(route) !== undefined

/** A stack that an older build of the page has left in the browser's history. */
export const isUsable = (stack: unknown): stack is Stack =>
  Array.isArray(stack) && stack.length > 0 && stack.every(screen => known(screen?.route))
