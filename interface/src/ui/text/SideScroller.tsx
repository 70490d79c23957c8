/*
 * Puts wide content into a box that scrolls sideways and holds seeking while fingers are on it.
 * The fingers are counted in a ref: the first one calls holdSeek, and lifting the last one, or
 * unmounting, calls releaseSeek.
 */
import { type ReactNode, type RefObject, type TouchEvent, useEffect, useRef } from 'react'
import { holdSeek, releaseSeek } from '@/lib/seek-hold'
import { useLaneWidth } from '@/ui/chat/lane'
import css from './text.module.css'

function lift(fingers: RefObject<number>, count: number) {
  // Releases only when a count above zero runs out: one of two fingers lifted keeps the hold, and
  // an end whose start wasn't counted does nothing. Unmounting passes infinity to lift all that
  // are left.
  if (fingers.current > 0 && count >= fingers.current) releaseSeek()
  fingers.current = Math.max(0, fingers.current - count)
}

/** While fingers scroll sideways, the message under them must stay where it is. */
function useTouchHold() {
  const fingers = useRef(0)
  useEffect(() => () => lift(fingers, Number.POSITIVE_INFINITY), [])
  const lifted = (event: TouchEvent) => lift(fingers, event.changedTouches.length)
  return {
    onTouchStart({ currentTarget, changedTouches }: TouchEvent) {
      if (currentTarget.scrollWidth <= currentTarget.clientWidth + 1) return
      if (fingers.current === 0) holdSeek()
      fingers.current += changedTouches.length
    },
    onTouchEnd: lifted,
    onTouchCancel: lifted,
  }
}

/** Holds code and tables, which may be wider than a message. */
export function SideScroller({ children }: { children: ReactNode }) {
  const lane = useLaneWidth()
  // A lane of 410 gives 303 - 24 = 279; narrow lanes stop at 160, and a lane of 0 sets no limit.
  const maxWidth = lane > 0 ? Math.max(160, Math.floor(0.74 * lane) - 24) : undefined
  return (
    <div className={css.scroller} style={{ maxWidth }} {...useTouchHold()}>
      {children}
    </div>
  )
}
