import { haptics } from '@/lib/haptics'
import { seekHeld } from '@/lib/seek-hold'
import { later } from '@/lib/timers'

const LOOKS_PRESSED_MS = 80
const LONG_PRESS_MS = 280
/** A finger that moves further presses nothing. */
const STEADY = 8
const SWIPES_FROM = 6
const STEEPEST = 1.2
/** The bubble follows ever more slowly, and never further than this. */
const FURTHEST = 90
const followsSlowly = (distance: number) => FURTHEST * (1 - 1 / (distance / FURTHEST + 1))
/** From here on letting go answers the message. */
const ARMS_AT = 34

type TouchWishes = {
  /** It is the mouse on words, which a drag selects. */
  selects?: boolean
  /** Absent: there is no menu, and a press may take its time. */
  longPress?: () => void
  holdMs?: number
  /** Absent: the message can't be answered. */
  reply?: () => void
  /** Told when a swipe takes the finger, and when it lets go. */
  onSwipe?: (held: boolean) => void
  /** How far it moves when the finger has gone so far. */
  follows?: (distance: number) => number
}

/** Only one finger moves a bubble, so there is one for the whole page and rows cost nothing. */
let giveUp: (() => void) | undefined
let noClick: AbortController | undefined

const swallow = (click: Event) => {
  // A click by key belongs to no finger.
  if (!(click as MouseEvent).detail) return
  click.preventDefault()
  click.stopPropagation()
}

/**
 * Follows a finger or a mouse from its press on a bubble's row: a long press, or a swipe to the left that answers.
 * It moves the row's style and draws nothing.
 */
export function followTouch(
  down: PointerEvent,
  row: HTMLElement,
  { selects, longPress, holdMs = LONG_PRESS_MS, reply, onSwipe, follows = followsSlowly }: TouchWishes,
) {
  giveUp?.()
  noClick?.abort()
  // A second finger means neither.
  if (!down.isPrimary || down.button !== 0 || selects) return
  let phase: 'pressed' | 'held' | 'swiping' | 'armed' = 'pressed'

  const look = (next?: 'pressed' | 'swiping') => {
    if (next) row.dataset.touch = next
    else delete row.dataset.touch
  }
  const pull = (by: number) => {
    row.style.setProperty('--pull', `${-by}px`)
    row.style.setProperty('--hint', String(Math.min(1, by / ARMS_AT)))
  }

  const waits: (() => void)[] = []
  if (down.pointerType !== 'mouse') {
    waits.push(later(LOOKS_PRESSED_MS, () => look('pressed')))
    if (longPress)
      waits.push(
        later(holdMs, () => {
          phase = 'held'
          look()
          longPress()
        }),
      )
  }
  const unpress = () => {
    for (const stop of waits.splice(0)) stop()
    look()
  }

  function swipe() {
    unpress()
    phase = 'swiping'
    look('swiping')
    row.dataset.swiped = ''
    row.setPointerCapture(down.pointerId)
    onSwipe?.(true)
  }

  function move({ pointerId, clientX, clientY }: PointerEvent) {
    if (pointerId !== down.pointerId || phase === 'held') return
    const across = clientX - down.clientX
    const along = Math.abs(clientY - down.clientY)
    if (phase === 'pressed') {
      const far = Math.abs(across)
      if (Math.max(far, along) > STEADY) unpress()
      if (!reply || far <= SWIPES_FROM || far <= STEEPEST * along || seekHeld()) return
      swipe()
    }
    const pulled = follows(Math.max(0, -across))
    pull(pulled)
    if (phase === 'swiping' && pulled > ARMS_AT) {
      phase = 'armed'
      haptics.tap()
    }
  }

  const listening = new AbortController()
  const { signal } = listening

  function end(lifted: boolean) {
    listening.abort()
    giveUp = undefined
    unpress()
    if (phase === 'pressed') return
    if (lifted) {
      // The click that ends a long press or a swipe is no press of what lies under it.
      noClick = new AbortController()
      const options = { capture: true, signal: noClick.signal }
      row.addEventListener('click', swallow, options)
      // The next press is for what has opened in the row.
      window.addEventListener('pointerdown', () => noClick?.abort(), options)
    }
    if (phase === 'held') return
    pull(0)
    onSwipe?.(false)
    if (lifted && phase === 'armed') reply?.()
  }

  giveUp = () => end(false)
  const isThis = ({ pointerId }: PointerEvent) => pointerId === down.pointerId
  window.addEventListener('pointermove', move, { signal })
  window.addEventListener('pointerup', event => isThis(event) && end(true), { signal })
  window.addEventListener('pointercancel', event => isThis(event) && end(false), { signal })
}
