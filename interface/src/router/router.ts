import { createContext, useCallback, useContext, useEffect, useEffectEvent, useRef } from 'react'
import { createStore, useStore } from '@/lib/store'
import { turnFromTyping } from '@/lib/typing'
import { record, type Step, shownBy, startHistory } from './history'
import type { Params } from './params'
import { addressOf, type Href, isTab, type Place, placeOf, routeNames, type TabRoute } from './routes'
import { dismissTo, newScreen, push, replace, type Screen, type Stack, setParams, topOf } from './stack'

/** Asks whether the screen may go; whoever agrees calls `leave`, also later. */
type LeaveGuard = (leave: () => void) => void

type Card = Pick<Screen, 'key' | 'route'>

/** For what stands beside a tab's list, and goes with the chat there. */
export const BesideContext = createContext(false)

/** By what they hold: a screen, a tab, or the chat beside its list. The latest is asked first. */
const guards = new Map<string, readonly LeaveGuard[]>()

const heldIn = ({ key, route }: Card, beside: boolean) => `${key} ${isTab(route) && route} ${beside}`
const guardsOf = (card: Card, beside: boolean) => guards.get(heldIn(card, beside)) ?? []

/** Whoever would lose something: a tab that stays may lose the chat beside its list to another one. */
const guardsOfLost = (next: Stack): readonly LeaveGuard[] =>
  stack.get().flatMap(screen => {
    const { key, route, tabs = { [route]: {} } } = screen
    const stays = next.find(each => each.key === key)
    return (Object.keys(tabs) as TabRoute[]).flatMap(route => {
      const card = { key, route }
      if (!stays) return [...guardsOf(card, false), ...guardsOf(card, true)]
      return stays.tabs?.[route]?.chat === tabs[route]?.chat ? [] : guardsOf(card, true)
    })
  })

/** Screens that last: closing one only puts it beneath the others, where it goes on unseen. */
export const beneath = createStore<Stack>([])
const lasting = new Set<string>()

const without = (screens: Stack, key: string) => screens.filter(screen => screen.key !== key)

function show(next: Stack) {
  const closed = [...beneath.get(), ...stack.get()].filter(
    ({ key }) => !next.some(screen => screen.key === key),
  )
  const left = closed.filter(({ key }) => lasting.has(key))
  if (left.length || beneath.get().length) beneath.set(left)
  stack.set(next)
}

function settle(next: Stack, step: Step) {
  show(next)
  record(next, step)
}

/** Runs once all have agreed. Whoever agrees late may be elsewhere by then, and stays there. */
function ask(asked: readonly LeaveGuard[], leave: () => void) {
  const { key } = topOf(stack.get())
  const leaveHere = () => {
    if (topOf(stack.get()).key === key) leave()
  }
  asked.reduce<() => void>((next, guard) => () => guard(next), leaveHere)()
}

/** What is done in here was asked about already. */
let agreed = false

function go(next: Stack, step: Step = leadsDown(next) ? 'back' : 'replace') {
  if (next === stack.get()) return
  const asked = agreed ? [] : guardsOfLost(next)
  if (asked.length) ask(asked, () => settle(next, step))
  else settle(next, step)
}

const leadsDown = (next: Stack) =>
  next.length < stack.get().length && topOf(next).key === stack.get()[next.length - 1]!.key

/** Before a tab takes the chat beside its list away: asks whoever has something over it, then runs. */
export function leaveChatOf(tab: Card, leave: () => void) {
  ask(guardsOf(tab, true), () => {
    agreed = true
    try {
      leave()
    } finally {
      agreed = false
    }
  })
}

const layers = new Set<() => boolean>()

/**
 * Gives Back to what lies over the page, until the answer is called; `step` answers whether something did. Whoever
 * came last is asked first.
 */
export function catchBack(step: () => boolean): () => void {
  layers.add(step)
  return () => void layers.delete(step)
}

/** The browser's own Back and Forward. */
function travel(next: Stack): boolean {
  turnFromTyping()
  if ([...layers].reverse().some(step => step())) return false
  const asked = guardsOfLost(next)
  // Asked once the browser is on its way back to where it was.
  if (asked.length) queueMicrotask(() => ask(asked, () => settle(next, 'back')))
  else show(next)
  return !asked.length
}

/** The screens that are open, whether or not they have loaded. */
export const stack = createStore<Stack>(
  typeof history === 'undefined' ? [newScreen({ route: 'index', params: {} })] : startHistory(travel),
)

const move = (change: (stack: Stack, place: Place) => Stack, href: Href, step?: Step) =>
  go(change(stack.get(), placeOf(href)), step)

let seen: Stack | null = null

/** While a screen loads: the stack that is still seen, from which the next press leads on. */
export function pushFrom(stack: Stack | null) {
  seen = stack
}

function pushOver(href: Href) {
  if (!seen) return move(push, href, 'push')
  const place = placeOf(href)
  if (addressOf(topOf(stack.get())) === addressOf(place)) return
  const next = push(seen, place)
  go(next, next === seen ? 'back' : 'replace')
}

const canGoBack = () => stack.get().length > 1

/** Every move through the app; works anywhere, also before the first render. */
export const router = {
  /** Opens a screen over the present one, unless it is in front already. One that nobody has seen yet gives way. */
  push: pushOver,
  /** Puts a screen in the place of the present one. */
  replace: (href: Href) => move(replace, href),
  /** Closes what lies over the nearest screen of that name; without one it replaces. */
  dismissTo: (href: Href) => move(dismissTo, href),
  /** Closes every screen and opens this one, without asking any: nothing of what was open is left to go back to. */
  reset: (href: Href) => settle([newScreen(placeOf(href))], 'replace'),
  back() {
    if (canGoBack()) go(stack.get().slice(0, -1))
  },
  /** The screen of that key outlives its closing until the answer is called. */
  letLast(key: string): () => void {
    lasting.add(key)
    return () => void lasting.delete(key)
  },
  /** Puts an open screen in front, from wherever it is, and closes none. */
  bringUp(key: string) {
    const screen = [...beneath.get(), ...stack.get()].find(each => each.key === key)
    if (screen && screen !== topOf(stack.get())) settle([...without(stack.get(), key), screen], 'push')
  },
  /** Takes one screen away from among the others. */
  close(key: string) {
    lasting.delete(key)
    if (topOf(stack.get()).key === key) return canGoBack() ? router.back() : router.replace('/(tabs)/chats')
    beneath.set(without(beneath.get(), key))
    const rest = without(stack.get(), key)
    if (rest.length < stack.get().length) settle(rest, 'replace')
  },
  canGoBack,
  /** Changes parameters of the screen in front; undefined takes one out of the address. */
  setParams: (change: Params, step?: Step) => go(setParams(stack.get(), change), step),
  /** Goes on in a screen of its own with what a part of the present one showed, which loses the parameters given. */
  moveOut: (href: Href, change: Params) => go(push(setParams(stack.get(), change), placeOf(href)), 'replace'),
  /** Shows a tab as it was left; does nothing when it is in front. */
  showTab(tab: TabRoute) {
    if (topOf(stack.get()).route === tab) return
    const shell = stack.get().find(({ tabs }) => tabs)
    router.push({ pathname: `/${tab}`, params: shell?.tabs?.[tab] })
  },
  /** A press on the tab bar: the tab may use it for itself, say to scroll up (`useTabPress`). */
  pressTab(tab: TabRoute) {
    if (tabPresses.dispatchEvent(new Event(tab, { cancelable: true }))) router.showTab(tab)
  },
}

const tabPresses = new EventTarget()

/** The place that a screen was opened with; null outside of screens. */
export const PlaceContext = createContext<(Place & { key: string }) | null>(null)
export const FocusContext = createContext(true)

/** The place of the screen that asks; elsewhere that of the screen in front. */
export function usePlace(): Place {
  const own = useContext(PlaceContext)
  return useStore(stack, screens => own ?? topOf(screens))
}

export const useParams = (): Params => usePlace().params

/** Whether the screen that asks is in front. */
export const useFocused = () => useContext(FocusContext)

/** Runs while the screen is in front; wrap the effect in `useCallback`, or it runs on every render. */
export function useFocusEffect(effect: () => undefined | (() => void)) {
  const focused = useFocused()
  useEffect(() => (focused ? effect() : undefined), [focused, effect])
}

/** Says, when a slow answer comes, whether the screen that asked is still in front: whoever has gone elsewhere stays there. */
export function useStillHere(): () => boolean {
  const focused = useFocused()
  const here = useRef(false)
  useEffect(() => {
    here.current = focused
    return () => {
      here.current = false
    }
  }, [focused])
  return useCallback(() => here.current, [])
}

/** The same for whoever is no view: ask it for the answer when somebody presses. */
export function noteHere(): () => boolean {
  const shown = shownBy(stack.get())
  return () => shownBy(stack.get()) === shown
}

/** For tab screens: hears the press on their own tab; `event.preventDefault()` keeps the tab bar from acting. */
export function useTabPress(listener: (event: Event) => void) {
  const place = useContext(PlaceContext)
  const hear = useEffectEvent(listener)
  useEffect(() => {
    if (!place) return
    const onPress = (event: Event) => hear(event)
    tabPresses.addEventListener(place.route, onPress)
    return () => tabPresses.removeEventListener(place.route, onPress)
  }, [place])
}

/** Holds back whatever would close the screen that asks, or the chat beside a tab's list; null lets it go. */
export function useLeaveGuard(guard: LeaveGuard | null) {
  const { key, route } = useContext(PlaceContext) ?? {}
  const beside = useContext(BesideContext)
  const ask = useEffectEvent((leave: () => void) => (guard ? guard(leave) : leave()))
  const on = guard !== null
  useEffect(() => {
    if (!key || !route || !on) return
    const held = heldIn({ key, route }, beside)
    const own: LeaveGuard = leave => ask(leave)
    guards.set(held, [...(guards.get(held) ?? []), own])
    return () => void guards.set(held, guards.get(held)?.filter(each => each !== own) ?? [])
  }, [key, route, beside, on])
}

/** Says whether something would be lost with the screen that asks. */
export function useIsHeld(): () => boolean {
  const place = useContext(PlaceContext)
  const beside = useContext(BesideContext)
  return () => place !== null && guardsOf(place, beside).length > 0
}

/** The path of the address in front, without groups and query: "/chats", "/chat/42". */
export const usePathname = () => useStore(stack, screens => pathOf(topOf(screens)))

export const pathOf = (place: Place) => addressOf(place).split('?')[0]!

const segments = Object.fromEntries(
  routeNames.map(route => [route, route.split('/').filter(part => part !== 'index')]),
)

/** The parts of the route in front: `['(tabs)', 'chats']`, `['chat', '[id]']`, none for the start. */
export const useSegments = (): readonly string[] =>
  useStore(stack, screens => segments[topOf(screens).route]!)
