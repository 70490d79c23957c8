/*
 * Watches the width of its own element and passes it to the children through LaneWidth, so they
 * follow when the lane is resized.
 */
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { LaneWidth } from '@/ui/chat/lane'

/** A message lane that tells its width, as a chat's list does. */
export function Lane({ className, children }: { className?: string; children: ReactNode }) {
  const lane = useRef<HTMLDivElement>(null)
  // Stays 0 until the observer first reports, so children must cope with a lane of no width.
  const [width, setWidth] = useState(0)
  useLayoutEffect(() => {
    // contentRect leaves out the padding, so this is the room the children really have.
    const observer = new ResizeObserver(([entry]) => setWidth(entry?.contentRect.width ?? 0))
    observer.observe(lane.current!)
    return () => observer.disconnect()
  }, [])
  return (
    <LaneWidth value={width}>
      <div ref={lane} className={className}>
        {children}
      </div>
    </LaneWidth>
  )
}
