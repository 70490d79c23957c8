import { createStore } from '@/lib/store'
import { later } from '@/lib/timers'
import { stack } from './router'
import { loadRoute, provideScreens } from './screens'
import { type Screen, type Stack, topOf } from './stack'

/**
 * A screen as it is drawn. One that is `coming` or `leaving` moves over the one beneath; a `replaced` one
 * stands still until its successor is `here`.
 */
export type Card = {
  screen: Screen
  phase: 'coming' | 'here' | 'leaving' | 'replaced'
  level: number
}

/** Long enough for the slowest transition of the style sheet. */
export const MOVE_MS = 300

/**
 * The cards keep the order in which they first came, whatever their place on the stack: an element that is
 * moved in the page loses its scroll position.
 */
export const cards = createStore<readonly Card[]>([])

const settled = (all: readonly Card[]): Card[] =>
  all
    .filter(({ phase }) => phase === 'coming' || phase === 'here')
    .map(card => (card.phase === 'here' ? card : { ...card, phase: 'here' }))

/** The card that the person works in. */
export const frontOf = (all: readonly Card[]): Card | undefined =>
  all
    .filter(({ phase }) => phase === 'coming' || phase === 'here')
    .reduce<Card | undefined>((top, card) => (top && top.level > card.level ? top : card), undefined)

/** Screens that were restored from the browser's history get a card once they are in front. */
export function arrange(all: readonly Card[], next: Stack): Card[] {
  const present = settled(all)
  const old = frontOf(present)
  const front = topOf(next)
  const levelOf = (screen: Screen) => next.findIndex(({ key }) => key === screen.key)
  const oldLevel = old ? levelOf(old.screen) : -1
  const goesBack = old !== undefined && oldLevel < 0 && next.length <= old.level
  const phase = !old || goesBack ? 'here' : 'coming'

  const kept = present.flatMap((card): Card[] => {
    const level = levelOf(card.screen)
    const screen = next[level]
    if (screen) return [{ screen, level, phase: screen === front ? phase : 'here' }]
    return card === old ? [{ ...card, phase: goesBack ? 'leaving' : 'replaced' }] : []
  })
  const isDrawn = kept.some(({ screen }) => screen === front)
  return isDrawn ? kept : [...kept, { screen: front, level: next.length - 1, phase }]
}

let stopMove = () => {}

function draw(next: Stack) {
  const all = cards.get()
  const front = topOf(next)
  if (frontOf(all)?.screen.key === front.key) {
    // New parameters only: a move that is under way goes on.
    cards.set(all.map(card => (card.screen.key === front.key ? { ...card, screen: front } : card)))
    return
  }
  stopMove()
  cards.set(arrange(all, next))
  stopMove = later(MOVE_MS, () => cards.set(settled(cards.get())))
}

/** Draws what is on the stack as soon as its front screen has loaded; until then the present one stays. */
function follow() {
  const next = stack.get()
  const wait = loadRoute(topOf(next).route)
  if (!wait) return draw(next)
  void wait.then(() => {
    if (stack.get() === next) draw(next)
  })
}

/** Call it before the first render: the first screen then loads beside everything else. */
export function startScreens(...table: Parameters<typeof provideScreens>) {
  provideScreens(...table)
  follow()
  stack.subscribe(follow)
}
