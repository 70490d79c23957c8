import { later } from '@/lib/timers'

/** A pointer that moves further than this means to scroll or to drag. */
const STEADY = 10

/** The press that may become a long one. One for the whole page, so that a list's rows cost nothing until touched. */
let hold: { x: number; y: number; giveUp(): void } | undefined

type Point = { clientX: number; clientY: number }

/** What the long press has opened lies under the finger: the click of letting go would choose something in it. */
function ignoreRelease() {
  const listening = new AbortController()
  const options = { capture: true, signal: listening.signal }
  const swallow = (click: MouseEvent) => {
    // A click by key belongs to no finger.
    if (!click.detail) return
    click.preventDefault()
    click.stopPropagation()
  }
  window.addEventListener('click', swallow, options)
  window.addEventListener('pointerdown', () => listening.abort(), options)
}

export function startHold(at: Point, ms: number, longPress: () => void) {
  const giveUp = later(ms, () => {
    hold = undefined
    ignoreRelease()
    longPress()
  })
  hold = { x: at.clientX, y: at.clientY, giveUp }
}

export function moveHold(to: Point) {
  if (hold && Math.hypot(to.clientX - hold.x, to.clientY - hold.y) > STEADY) dropHold()
}

/** The pointer left, was lifted, or does something else. */
export function dropHold() {
  hold?.giveUp()
  hold = undefined
}
