/*
 * Turns pointer events on an area into a panel that slides down to close, or into a step sideways.
 * The start is noted on press, the direction is settled once while moving, and the end forgets the
 * start before it acts, so a swipe counts once.
 */
import { type PointerEvent, useRef } from 'react'

const CLOSES_PX = 110
/**
 * In pixels per millisecond: 60 px down within 50 ms is 1.2 and closes, though it is short of
 * CLOSES_PX.
 */
const CLOSES_SPEED = 1.1
const STEPS_PX = 48
const BEGINS_DOWN_PX = 8
const BEGINS_ASIDE_PX = 12

type Swipe = { x: number; y: number; at: number; way?: 'down' | 'aside' }
type Ends = { close: () => void; step: (by: 1 | -1) => void }

/** A panel that follows a finger down, and closes; to the side the finger turns to the next picture. */
export function useSwipe({ close, step }: Ends) {
  const panel = useRef<HTMLDivElement>(null)
  const swipe = useRef<Swipe>(null)

  const begin = (event: PointerEvent) => {
    if (event.isPrimary && event.button === 0)
      swipe.current = { x: event.clientX, y: event.clientY, at: event.timeStamp }
  }
  const move = (event: PointerEvent) => {
    const now = swipe.current
    if (!now) return
    // It was let go where nobody heard of it.
    if (!event.buttons) return end(event)
    const [x, y] = [event.clientX - now.x, event.clientY - now.y]
    if (!now.way) {
      if (y > BEGINS_DOWN_PX && y > Math.abs(x)) now.way = 'down'
      else if (Math.abs(x) > BEGINS_ASIDE_PX) now.way = 'aside'
      else return
      // From here on the events come to this element even when the finger leaves it.
      event.currentTarget.setPointerCapture(event.pointerId)
    }
    if (now.way === 'down') {
      Object.assign(panel.current!.style, { translate: `0 ${Math.max(0, y)}px`, transition: 'none' })
    }
  }
  const end = (event: PointerEvent) => {
    const now = swipe.current
    swipe.current = null
    if (!now?.way) return
    Object.assign(panel.current!.style, { translate: '', transition: 'translate 240ms ease-out' })
    const [x, y] = [event.clientX - now.x, event.clientY - now.y]
    // A cancelled swipe, or one ended from move, only slides the panel back.
    if (event.type !== 'pointerup') return
    if (now.way === 'aside') {
      if (Math.abs(x) > STEPS_PX) step(x < 0 ? 1 : -1)
    } else if (y > CLOSES_PX || y / (event.timeStamp - now.at) > CLOSES_SPEED) close()
  }
  return {
    panel,
    area: { onPointerDown: begin, onPointerMove: move, onPointerUp: end, onPointerCancel: end },
  }
}
