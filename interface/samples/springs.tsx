/*
 * Moves a box from side to side by writing its style in each frame, without rendering React again.
 */
import { useEffect, useRef } from 'react'
import css from './panel.module.css'

export const title = 'A box that a script moves, frame by frame'

export default function Springs() {
  const box = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const { style } = box.current!
    let frame = requestAnimationFrame(function move(now) {
      // Runs between 0 and 240 pixels, there and back in about 1.9 seconds (2π × 300 ms).
      style.translate = `${120 - 120 * Math.cos(now / 300)}px`
      // Stored anew each time, so the cleanup cancels the frame that is really pending.
      frame = requestAnimationFrame(move)
    })
    return () => cancelAnimationFrame(frame)
  }, [])
  return (
    <div className={css.column}>
      <div
        ref={box}
        data-spring
        style={{ width: 48, height: 48, borderRadius: 14, background: 'var(--brand)' }}
      />
    </div>
  )
}
