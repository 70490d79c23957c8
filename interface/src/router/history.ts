import { later, whenAnswered } from '@/lib/timers'
import { addressOf, placeAt } from './routes'
import { isUsable, newScreen, type Stack, topOf } from './stack'

/**
 * What the browser keeps for one entry of its history. `trail` holds what this entry and those before it showed, so
 * that going back in the app finds how far the browser has to go; `number` counts on from entry to entry.
 */
type Entry = { stack: Stack; trail: string[]; number: number }

export type Step = 'push' | 'replace' | 'back'

/** True while a Back or Forward is told that the browser has already drawn as a swipe. */
export let movedByBrowser = false

/** A `go` that the browser ignores must not hold up what comes after it. */
const TRAVEL_LIMIT = 1000
/** A busy browser takes seconds: whoever went on before it had come would be taken back. */
const TOLD_LIMIT = 20_000

/** Browsers drop the oldest entries beyond this number. */
const KEPT = 50

let trail: string[] = []
let number = 0
/** How long the browser's history was when the app last wrote into it; frames have added what came since. */
let written = 0
let travelling = false
let stopWaiting = () => {}
const waiting: (() => void)[] = []

const entryOf = (state: unknown): Entry => {
  const { stack, trail, number } = (state ?? {}) as Partial<Entry>
  if (isUsable(stack) && Array.isArray(trail) && typeof number === 'number') return { stack, trail, number }
  const fresh = [newScreen(placeAt(location.pathname + location.search))]
  return { stack: fresh, trail: [shownBy(fresh)], number: 0 }
}

/** The front screen, and what it shows: a chat beside the list is another entry of the same screen. */
export function shownBy(stack: Stack) {
  const top = topOf(stack)
  return `${top.key} ${addressOf(top)}`
}

/** The latest entry that showed just that, or at least the same screen; each tab is one. */
function findShown(earlier: readonly string[], shown: string) {
  const screenOf = (each: string) => each.split('?')[0]
  const same = earlier.lastIndexOf(shown)
  return same >= 0 ? same : earlier.findLastIndex(each => screenOf(each) === screenOf(shown))
}

function write(how: 'pushState' | 'replaceState', entry: Entry) {
  try {
    history[how](entry, '', addressOf(topOf(entry.stack)))
    written = history.length
  } catch {
    // Browsers refuse a page that writes too often; the app itself goes on with its own stack.
  }
}

function next() {
  while (!travelling) {
    const run = waiting.shift()
    if (!run) return
    run()
  }
}

function travel(steps: number) {
  // Without a way to go the page would load anew.
  if (!steps) return
  // Links that were followed inside a frame are steps of the browser's history too, and `go` would count them.
  const { navigation } = window
  const at = navigation?.currentEntry?.index
  const goal = at === undefined ? undefined : navigation.entries()[at + steps]
  // A frame with many steps has pushed it out of the history.
  if (at !== undefined && !goal) return
  travelling = true
  if (!goal) return goOver(steps, history.length - written)
  const { finished } = navigation.traverseTo(goal.key)
  const stop = later(TOLD_LIMIT, arrive)
  const stopHearing = finished && whenAnswered(finished, () => {}, arrive)
  stopWaiting = () => {
    stop()
    stopHearing?.()
  }
}

/** Browsers without the Navigation API stop at each step of a frame, and tell nobody. */
function goOver(steps: number, ofFrames: number) {
  stopWaiting = later(TRAVEL_LIMIT, () => (ofFrames > 0 ? goOver(steps, ofFrames - 1) : arrive()))
  history.go(steps)
}

function arrive() {
  stopWaiting()
  travelling = false
  next()
}

/** Takes a change of the stack over into the browser's history. */
export function record(stack: Stack, step: Step) {
  const shown = shownBy(stack)
  const earlier = trail.slice(0, -1)
  const at = step === 'back' ? findShown(earlier, shown) : -1
  const steps = at - earlier.length
  const before = at >= 0 ? trail.slice(0, at) : step === 'push' ? trail : earlier
  trail = [...before, shown].slice(-KEPT)
  number += at >= 0 ? steps : step === 'push' ? 1 : 0
  const entry = { stack, trail, number }
  if (at >= 0) waiting.push(() => travel(steps))
  waiting.push(() => write(step === 'push' ? 'pushState' : 'replaceState', entry))
  next()
}

/** Once a frame of the front screen has gone: the steps that were made in it would be Backs without effect. */
export function dropFrameSteps() {
  if (!window.navigation?.currentEntry?.index) return
  let entry: Entry
  waiting.push(() => {
    entry = history.state
    travel(-1)
  })
  waiting.push(() => write('pushState', entry))
  next()
}

/**
 * Gives the stack that the page starts with: after a reload the one it had. `onTravel` hears of the browser's
 * Back and Forward and answers whether the app goes along; otherwise the browser is sent back.
 */
export function startHistory(onTravel: (stack: Stack) => boolean): Stack {
  const start = entryOf(history.state)
  trail = start.trail
  number = start.number
  write('replaceState', start)
  addEventListener('popstate', event => {
    if (travelling) return arrive()
    const entry = entryOf(event.state)
    movedByBrowser = event.hasUAVisualTransition
    const goesAlong = onTravel(entry.stack)
    movedByBrowser = false
    if (!goesAlong) return travel(number - entry.number)
    trail = entry.trail
    number = entry.number
  })
  return start.stack
}
