import { type PointerEvent, useEffect, useRef } from 'react'
import { haptics } from '@/lib/haptics'
import { later } from '@/lib/timers'
import { heldStep, isMissed, type Offset, releaseStep, stolenStep } from './gesture'
import type { RecordingState } from './recording'

export type MicKind = 'voice' | 'video'

export type MicCalls = {
  onStart: (mode: 'hold' | 'free', kind: MicKind) => void
  /** Let go, to be sent. */
  onRelease: () => void
  /** `stolen`: the system has taken the touch away. */
  onLock: (stolen: boolean) => void
  onCancel: (stolen: boolean) => void
  onSend: () => void
}

/** So long a tap may take where it means something of its own. */
const HOLD_MS = 150

type Press = {
  phase: 'waiting' | 'held' | 'sending' | 'decided'
  /** By the events' own times: a busy page sees a tap late. */
  at: number
  from: Offset
  by: Offset
  stopWaiting: () => void
}

type Options = MicCalls & {
  mode: RecordingState['mode']
  kind: MicKind
  /** Absent: each press begins a recording at once. */
  onTap?: () => void
  /** Moves the button with the finger. */
  follow: (by: Offset) => void
}

/** What one finger or mouse does with the microphone's button. */
export function usePress({ mode, kind, onTap, follow, ...calls }: Options) {
  const press = useRef<Press | null>(null)
  useEffect(() => () => press.current?.stopWaiting(), [])

  function hold(now: Press) {
    now.phase = 'held'
    calls.onStart('hold', kind)
  }
  function decide(now: Press, step: 'lock' | 'cancel', stolen = false) {
    now.phase = 'decided'
    follow({ x: 0, y: 0 })
    if (step === 'lock') {
      haptics.success()
      calls.onLock(stolen)
    } else {
      haptics.select()
      calls.onCancel(stolen)
    }
  }
  function take() {
    const now = press.current
    press.current = null
    now?.stopWaiting()
    return now
  }

  return {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      const { button, clientX: x, clientY: y, currentTarget, pointerId, timeStamp: at } = event
      if (button !== 0) return
      currentTarget.setPointerCapture(pointerId)
      const phase = mode === 'free' ? 'sending' : 'waiting'
      const now: Press = { phase, at, from: { x, y }, by: { x: 0, y: 0 }, stopWaiting: () => {} }
      press.current = now
      if (phase === 'sending') return
      if (onTap) now.stopWaiting = later(HOLD_MS, () => hold(now))
      else hold(now)
    },
    onPointerMove({ clientX, clientY }: PointerEvent) {
      const now = press.current
      if (!now || (now.phase !== 'waiting' && now.phase !== 'held')) return
      now.by = { x: clientX - now.from.x, y: clientY - now.from.y }
      if (now.phase === 'waiting') {
        if (!isMissed(now.by)) return
        now.stopWaiting()
        now.phase = 'decided'
        return
      }
      follow(now.by)
      const step = heldStep(now.by)
      if (step) decide(now, step)
    },
    onPointerUp({ timeStamp }: PointerEvent) {
      const now = take()
      if (now?.phase === 'sending') calls.onSend()
      if (now?.phase === 'waiting') onTap?.()
      if (now?.phase !== 'held') return
      if (!onTap && releaseStep(timeStamp - now.at) === 'lock') calls.onLock(false)
      else calls.onRelease()
    },
    onPointerCancel() {
      const now = take()
      if (now?.phase === 'held') decide(now, stolenStep(now.by), true)
    },
  }
}
