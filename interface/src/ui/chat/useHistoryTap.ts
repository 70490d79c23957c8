/*
 * Turns pointer events into a single tap callback. A primary press begins a tap, moves of the same
 * pointer update it, and the release is judged by `tapEnds`. That state lives in the memo's
 * closure, so it outlasts renders until `enabled` changes.
 */
import { type PointerEvent, useMemo, useRef } from 'react'
import { type Tap, tapBegin, tapEnds, tapMove } from '@/lib/history-tap'
import { later } from '@/lib/timers'

/** Hears a plain tap on the messages, after whatever was tapped has had its turn. The answer goes on their element. */
export function useHistoryTap(onTap: (startedAt: number) => void, enabled = true) {
  const latest = useRef(onTap)
  // The handlers are made once, so they reach the newest callback through this ref.
  latest.current = onTap
  return useMemo(() => {
    if (!enabled) return {}
    let tap: Tap | null = null
    let pointer: number | null = null
    const forget = () => {
      tap = null
      pointer = null
    }
    return {
      onPointerDown({ isPrimary, button, pointerId, clientX, clientY }: PointerEvent) {
        // A second finger spoils a running tap; without one, null stays null.
        if (!isPrimary) tap = tap && { ...tap, broken: true }
        else if (button !== 0) forget()
        else {
          tap = tapBegin(1, clientX, clientY, Date.now())
          pointer = pointerId
        }
      },
      onPointerMove({ pointerId, clientX, clientY }: PointerEvent) {
        if (pointerId === pointer) tap = tapMove(tap, 1, clientX, clientY)
      },
      onPointerUp({ pointerId, clientX, clientY }: PointerEvent) {
        if (pointerId !== pointer) return
        const ended = tap
        forget()
        if (ended && tapEnds(ended, 0, clientX, clientY)) later(0, () => latest.current(ended.at))
      },
      onPointerCancel: forget,
    }
  }, [enabled])
}
