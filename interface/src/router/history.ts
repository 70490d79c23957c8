import { later } from '@/lib/timers'
import { addressOf, placeAt } from './routes'
import { isUsable, newScreen, type Stack, topOf } from './stack'

/**
 * What the browser keeps for one entry of its history. `trail` holds the front screen of this entry and of
 * all before it, so that going back in the app finds how far the browser has to go.
 */
type Entry = { stack: Stack; trail: string[] }

export type Step = 'push' | 'replace' | 'back'

/** True while a Back or Forward is told that the browser has already drawn as a swipe. */
export let movedByBrowser = false

/** A `go` that the browser ignores must not hold up what comes after it. */
const TRAVEL_LIMIT = 1000

/** Browsers drop the oldest entries beyond this number. */
const KEPT = 50

let trail: string[] = []
let travelling = false
let stopWaiting = () => {}
const waiting: (() => void)[] = []

const entryOf = (state: unknown): Entry => {
  const { stack, trail } = (state ?? {}) as Partial<Entry>
  if (isUsable(stack) && Array.isArray(trail)) return { stack, trail }
  const screen = newScreen(placeAt(location.pathname + location.search))
  return { stack: [screen], trail: [screen.key] }
}

function write(how: 'pushState' | 'replaceState', entry: Entry) {
  try {
    history[how](entry, '', addressOf(topOf(entry.stack)))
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
  travelling = true
  stopWaiting = later(TRAVEL_LIMIT, arrive)
  history.go(steps)
}

function arrive() {
  stopWaiting()
  travelling = false
  next()
}

/** Takes a change of the stack over into the browser's history. */
export function record(stack: Stack, step: Step) {
  const { key } = topOf(stack)
  const earlier = trail.slice(0, -1)
  const at = step === 'back' ? earlier.lastIndexOf(key) : -1
  const steps = at - earlier.length
  if (at >= 0) trail = trail.slice(0, at + 1)
  else trail = [...(step === 'push' ? trail : earlier), key].slice(-KEPT)
  const entry = { stack, trail }
  if (at >= 0) waiting.push(() => travel(steps))
  waiting.push(() => write(step === 'push' ? 'pushState' : 'replaceState', entry))
  next()
}

/**
 * Gives the stack that the page starts with: after a reload the one it had. `onTravel` hears of the browser's
 * Back and Forward and answers whether the app goes along; otherwise the browser is sent back.
 */
export function startHistory(onTravel: (stack: Stack) => boolean): Stack {
  const start = entryOf(history.state)
  trail = start.trail
  write('replaceState', start)
  addEventListener('popstate', event => {
    if (travelling) return arrive()
    const entry = entryOf(event.state)
    movedByBrowser = event.hasUAVisualTransition
    const goesAlong = onTravel(entry.stack)
    movedByBrowser = false
    if (goesAlong) trail = entry.trail
    else travel(trail.length - entry.trail.length)
  })
  return start.stack
}
