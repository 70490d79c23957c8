import { later } from '@/lib/timers'

/** A pointer that moves further than this means to scroll or to drag. */
const STEADY = 10

/**
 * The press that may become a long one: `waiting` until its time is up, then `held` until the next press.
 * One for the whole page, so that a list's rows cost nothing until one is touched.
 */
let hold: { state: 'waiting' | 'held'; element: Element; x: number; y: number; giveUp(): void } | undefined

type Point = { clientX: number; clientY: number }

export function startHold(element: Element, at: Point, ms: number, longPress: () => void) {
  const mine: NonNullable<typeof hold> = {
    state: 'waiting',
    element,
    x: at.clientX,
    y: at.clientY,
    giveUp: later(ms, () => {
      mine.state = 'held'
      longPress()
    }),
  }
  hold = mine
}

export function moveHold(to: Point) {
  if (hold && Math.hypot(to.clientX - hold.x, to.clientY - hold.y) > STEADY) endHold()
}

/** The pointer left or was lifted. What was held stays known: a click may follow, and must not count. */
export function endHold() {
  if (hold?.state === 'waiting') dropHold()
}

export function dropHold() {
  hold?.giveUp()
  hold = undefined
}

export const wasHeld = (element: Element) => hold?.state === 'held' && hold.element === element
