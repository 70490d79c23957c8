/*
 * Follows one pointer from press to release and hands its points to the callbacks, measured from
 * the element's top left corner. The ref holds the pointer's id and start, and is filled only
 * after begin has accepted the touch. Then come any number of moves and one end, or drop if the
 * browser cancels it.
 */
import { type PointerEvent, useRef } from 'react'
import type { Point } from '../markup/geometry'

type Touch = {
  /** False: the touch means nothing here. */
  begin: (at: Point) => boolean
  move: (at: Point, start: Point) => void
  end: () => void
  drop: () => void
}

/** The first finger on an element, or the mouse, from its corner; others are ignored meanwhile. */
export function useTouch({ begin, move, end, drop }: Touch) {
  const held = useRef<{ id: number; start: Point } | null>(null)
  const pointOf = ({ clientX, clientY, currentTarget }: PointerEvent): Point => {
    const { x, y } = currentTarget.getBoundingClientRect()
    return { x: clientX - x, y: clientY - y }
  }
  const leave = (act: () => void) => (event: PointerEvent) => {
    if (held.current?.id !== event.pointerId) return
    // Let go before the callback runs, so that the next touch can begin even if it throws.
    held.current = null
    act()
  }
  return {
    onPointerDown(event: PointerEvent) {
      if (held.current || event.button !== 0) return
      const start = pointOf(event)
      if (!begin(start)) return
      held.current = { id: event.pointerId, start }
      // Keeps the moves and the release coming here when the finger slides off the element.
      event.currentTarget.setPointerCapture(event.pointerId)
    },
    onPointerMove(event: PointerEvent) {
      if (held.current?.id === event.pointerId) move(pointOf(event), held.current.start)
    },
    onPointerUp: leave(end),
    onPointerCancel: leave(drop),
  }
}
