import { haptics } from '@/lib/haptics'

/** Where an open row rests, how far it follows, and from where letting go means removing or opening it. */
export const SWIPE = { open: -76, furthest: -200, removes: -150, opens: -38 }

const SWIPES_FROM = 6
const STEEPEST = 1.2

export type SwipeEnd = 'closed' | 'open' | 'removed'

type Wishes = {
  /** Where the row rests now. */
  from: number
  /** The finger has it from now on. */
  onTaken(): void
  onMove(offset: number): void
  /** Undefined: the system took the finger away. */
  onEnd(end: SwipeEnd | undefined): void
}

const isSideways = (across: number, along: number) =>
  Math.abs(across) > SWIPES_FROM && Math.abs(across) > STEEPEST * Math.abs(along)

const endOf = (offset: number): SwipeEnd =>
  offset <= SWIPE.removes ? 'removed' : offset < SWIPE.opens ? 'open' : 'closed'

/** Follows a finger or a mouse from its press on a row. The answer lets go of it and tells nobody. */
export function followSwipe(
  { pointerId, clientX, clientY }: PointerEvent,
  { from, onTaken, onMove, onEnd }: Wishes,
) {
  let taken = false
  let offset = from
  const listening = new AbortController()
  const { signal } = listening

  const listen = (type: 'pointermove' | 'pointerup' | 'pointercancel', hear: (event: PointerEvent) => void) =>
    window.addEventListener(type, event => event.pointerId === pointerId && hear(event), { signal })

  listen('pointermove', event => {
    const across = event.clientX - clientX
    if (!taken) {
      if (!isSideways(across, event.clientY - clientY)) return
      taken = true
      onTaken()
    }
    const next = Math.max(SWIPE.furthest, Math.min(0, from + across))
    if (next <= SWIPE.removes !== offset <= SWIPE.removes) haptics.tap()
    offset = next
    onMove(offset)
  })
  const end = (how?: SwipeEnd) => {
    listening.abort()
    if (taken) onEnd(how)
  }
  listen('pointerup', () => end(endOf(offset)))
  listen('pointercancel', () => end())
  return () => listening.abort()
}
