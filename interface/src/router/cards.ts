import { createStore } from '@/lib/store'
import { later } from '@/lib/timers'
import { reduceMotion } from '@/theme/motion'
import { movedByBrowser } from './history'
import { beneath, pushFrom, stack } from './router'
import { loadRoute, provideScreens } from './screens'
import { type Screen, type Stack, topOf } from './stack'

/**
 * A screen as it is drawn. One that is `coming` or `leaving` moves over the one beneath, one that is `held`
 * follows a finger, and a `replaced` one stands still until its successor is `here`.
 */
export type Card = {
  screen: Screen
  phase: 'coming' | 'here' | 'held' | 'leaving' | 'replaced'
  /** Its place on the stack; below 0 for what goes on beneath it. */
  level: number
}

/** A screen that has not loaded by then comes with placeholders. */
const PATIENCE_MS = 150

/** Long enough for the slowest transition of the style sheet. */
const MOVE_MS = 300

/**
 * The cards keep the order in which they first came, whatever their place on the stack: an element that is
 * moved in the page loses its scroll position.
 */
export const cards = createStore<readonly Card[]>([])

const isOpen = ({ phase }: Card) => phase !== 'leaving' && phase !== 'replaced'

/** All moves at their end. */
const settled = (all: readonly Card[]): Card[] =>
  all.filter(isOpen).map(card => (card.phase === 'here' ? card : { ...card, phase: 'here' }))

const highest = (all: readonly Card[]) => all.toSorted((a, b) => a.level - b.level).at(-1)

/** The card that the person works in. */
export const frontOf = (all: readonly Card[]) => highest(all.filter(isOpen))

/** The highest card that stands still: nobody sees what lies beneath it. */
export const groundOf = (all: readonly Card[]) => highest(all.filter(({ phase }) => phase === 'here'))

/** Null: it is closed. */
function levelOf({ key }: Screen, next: Stack, below: Stack): number | null {
  const level = next.findIndex(screen => screen.key === key)
  if (level >= 0) return level
  const depth = below.findIndex(screen => screen.key === key)
  return depth >= 0 ? depth - below.length : null
}

/** Screens that were restored from the browser's history get a card once they are in front. */
export function arrange(all: readonly Card[], next: Stack, below: Stack = []): Card[] {
  const present = settled(all)
  const old = frontOf(present)
  const front = topOf(next)
  const goesBack = old !== undefined && levelOf(old.screen, next, below) === null && next.length <= old.level
  const arrival: Card = { screen: front, level: next.length - 1, phase: !old || goesBack ? 'here' : 'coming' }

  const kept = present.flatMap((card): Card[] => {
    const level = levelOf(card.screen, next, below)
    if (level === arrival.level) return [arrival]
    if (level !== null) return [{ ...card, level }]
    return card === old ? [{ ...card, phase: goesBack ? 'leaving' : 'replaced' }] : []
  })
  return kept.includes(arrival) ? kept : [...kept, arrival]
}

let stopMove = () => {}

function draw(next: Stack) {
  const all = cards.get()
  const front = topOf(next)
  if (frontOf(all)?.screen.key === front.key) {
    // A move that is under way goes on.
    cards.set(
      all.flatMap((card): Card[] => {
        if (!isOpen(card)) return [card]
        const level = levelOf(card.screen, next, beneath.get())
        const screen = card.screen.key === front.key ? front : card.screen
        return level === null ? [] : [{ ...card, level, screen }]
      }),
    )
    return
  }
  stopMove()
  const moving = arrange(all, next, beneath.get())
  if (reduceMotion.get() || movedByBrowser) {
    cards.set(settled(moving))
    return
  }
  cards.set(moving)
  stopMove = later(MOVE_MS, () => cards.set(settled(cards.get())))
}

/** Takes the front card under the finger, if there is one beneath to show. */
export function holdFront(): boolean {
  const all = cards.get()
  const front = frontOf(all)
  if (front?.phase !== 'here' || !all.some(({ level }) => level === front.level - 1)) return false
  cards.set(all.map(card => (card === front ? { ...card, phase: 'held' } : card)))
  return true
}

export const dropHeld = () => cards.set(settled(cards.get()))

let stopWaiting = () => {}
let drawn: Stack = []

const show = (next: Stack) => {
  stopWaiting()
  drawn = next
  pushFrom(null)
  draw(next)
}

/** Only more of what is seen: a screen that gives way to another one is not there to come back to. */
const leadsOn = (from: Stack, next: Stack) =>
  from.length > 0 && from.every(({ key }, level) => key === next[level]?.key)

/** Draws what is on the stack once its front screen has loaded; until then, for a moment, the present one stays. */
function follow() {
  const next = stack.get()
  const wait = loadRoute(topOf(next).route)
  if (!wait) return show(next)
  stopWaiting()
  const seen = drawn
  let waits = true
  const come = () => {
    if (waits) show(next)
  }
  const stopPatience = later(PATIENCE_MS, come)
  stopWaiting = () => {
    waits = false
    stopPatience()
  }
  void wait.then(come)
  pushFrom(null)
  // Several moves in one turn are one way that somebody planned; a later press knows only what it sees.
  queueMicrotask(() => {
    if (waits && leadsOn(seen, next)) pushFrom(seen)
  })
}

/** Call it before the first render: the first screen then loads beside everything else. */
export function startScreens(...table: Parameters<typeof provideScreens>) {
  provideScreens(...table)
  follow()
  stack.subscribe(follow)
  beneath.subscribe(follow)
}
