/*
 * Turns pointer events into a downward drag, a tap or a close. Pressing down records the start,
 * moving updates the offset and the latest speed, and lifting decides from both. The refs hold the
 * gesture without rendering; the state feeds the style handed back. Closing runs onClose only
 * after the slide has had its time.
 */
import { type CSSProperties, type PointerEvent, useEffect, useRef, useState } from 'react'
import { later } from '@/lib/timers'

const TAP_PX = 6
const CLOSES_PX = 120
/** In pixels a millisecond. */
const CLOSES_SPEED = 1.2
const GONE_PX = 900
const SLIDE_MS = 180
/**
 * The layer fades with the offset until here: at 200 px its opacity is 0.6, from 400 px on it
 * stays at 0.2.
 */
const FAINT_AT_PX = 400

/** The film follows a finger downwards, and closes when that went far or fast enough. */
export function useSwipeDown(onClose: () => void, onTap: () => void) {
  const start = useRef<{ x: number; y: number } | null>(null)
  const last = useRef({ y: 0, at: 0, speed: 0 })
  const [down, setDown] = useState(0)
  const [slides, slide] = useState(false)
  const [closing, close] = useState(false)
  // biome-ignore lint/correctness/useExhaustiveDependencies: it closes once
  useEffect(() => (closing ? later(SLIDE_MS, onClose) : undefined), [closing])

  function end({ clientX, clientY }: PointerEvent) {
    const from = start.current
    start.current = null
    if (!from) return
    const [x, y] = [clientX - from.x, clientY - from.y]
    slide(true)
    if (Math.abs(x) < TAP_PX && Math.abs(y) < TAP_PX) onTap()
    // Upwards y is negative and never closes. 130 px down closes at any speed; 40 px only if the
    // last measured move was fast enough, say 15 px in 10 ms.
    const leaves = y > CLOSES_PX || (y > TAP_PX && last.current.speed > CLOSES_SPEED)
    setDown(leaves ? GONE_PX : 0)
    close(leaves)
  }
  return {
    layer: {
      style: {
        '--down': `${down}px`,
        opacity: 1 - 0.8 * Math.min(1, down / FAINT_AT_PX),
        transition: slides ? `opacity ${SLIDE_MS}ms` : undefined,
      } as CSSProperties,
      'data-slides': slides || undefined,
    },
    touch: {
      onPointerDown(event: PointerEvent) {
        if (event.button !== 0 || closing) return
        event.currentTarget.setPointerCapture(event.pointerId)
        start.current = { x: event.clientX, y: event.clientY }
        last.current = { y: event.clientY, at: event.timeStamp, speed: 0 }
        slide(false)
      },
      onPointerMove({ clientY, timeStamp }: PointerEvent) {
        if (!start.current) return
        const passed = timeStamp - last.current.at
        // Events with equal time stamps would divide by zero, so the earlier sample stands.
        if (passed > 0)
          last.current = { y: clientY, at: timeStamp, speed: (clientY - last.current.y) / passed }
        const y = clientY - start.current.y
        setDown(y > TAP_PX ? y : 0)
      },
      onPointerUp: end,
      onPointerCancel() {
        start.current = null
        slide(true)
        setDown(0)
      },
    },
  }
}
