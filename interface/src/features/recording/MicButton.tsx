import { type PointerEvent, useEffect, useRef } from 'react'
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import { every } from '@/lib/timers'
import { COMPOSER_ICON } from '@/ui/chat/metrics'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { buttonOffset, heldStep, LOCK_DISTANCE, type Offset, releaseStep, stolenStep } from './gesture'
import type { RecordingState } from './recording'
import css from './recording.module.css'

const LEVEL_MS = 90

type Props = {
  mode: RecordingState['mode']
  /** In decibels. */
  level: () => number | undefined
  onStart: (mode: 'hold' | 'free') => void
  /** Let go, to be sent. */
  onRelease: () => void
  /** `stolen`: the system has taken the touch away. */
  onLock: (stolen: boolean) => void
  onCancel: (stolen: boolean) => void
  onSend: () => void
}

type Press = {
  phase: 'held' | 'sending' | 'decided'
  /** By the events' own times: a busy page sees a tap late. */
  at: number
  from: Offset
  by: Offset
}

/** Held, it records until it is let go; a slide up goes on without the finger, one to the left throws it away. */
export function MicButton({ mode, level, onStart, onRelease, onLock, onCancel, onSend }: Props) {
  const { chat } = useI18n().text
  const whole = useRef<HTMLDivElement>(null)
  const press = useRef<Press | null>(null)

  // The finger moves styles and draws nothing.
  const put = (name: string, value: string | number) => whole.current?.style.setProperty(name, String(value))
  const follow = (by: Offset) => {
    const { x, y } = buttonOffset(by)
    put('--x', `${x}px`)
    put('--y', `${y}px`)
    put('--locked', -y / LOCK_DISTANCE)
  }

  const held = mode === 'hold'
  // biome-ignore lint/correctness/useExhaustiveDependencies: it measures for as long as the button is held
  useEffect(() => {
    if (!held) return
    const measure = () => put('--level', Math.min(1, Math.max(0, ((level() ?? -55) + 55) / 45)))
    const stop = every(LEVEL_MS, measure)
    return () => {
      stop()
      put('--level', 0)
      follow({ x: 0, y: 0 })
    }
  }, [held])

  function decide(step: 'lock' | 'cancel', stolen = false) {
    press.current!.phase = 'decided'
    follow({ x: 0, y: 0 })
    if (step === 'lock') haptics.success()
    else haptics.select()
    if (step === 'lock') onLock(stolen)
    else onCancel(stolen)
  }

  const handlers = {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      const { button, clientX: x, clientY: y, currentTarget, pointerId, timeStamp: at } = event
      if (button !== 0) return
      currentTarget.setPointerCapture(pointerId)
      const phase = mode === 'free' ? 'sending' : 'held'
      press.current = { phase, at, from: { x, y }, by: { x: 0, y: 0 } }
      if (phase === 'held') onStart('hold')
    },
    onPointerMove({ clientX, clientY }: PointerEvent) {
      const now = press.current
      if (now?.phase !== 'held') return
      now.by = { x: clientX - now.from.x, y: clientY - now.from.y }
      follow(now.by)
      const step = heldStep(now.by)
      if (step) decide(step)
    },
    onPointerUp({ timeStamp }: PointerEvent) {
      const now = press.current
      if (now?.phase === 'sending') onSend()
      if (now?.phase === 'held') {
        if (releaseStep(timeStamp - now.at) === 'lock') onLock(false)
        else onRelease()
      }
      press.current = null
    },
    onPointerCancel() {
      const now = press.current
      if (now?.phase === 'held') decide(stolenStep(now.by), true)
      press.current = null
    },
  }

  return (
    <div ref={whole} className={css.mic} data-mode={mode}>
      {held && (
        <span className={css.capsule} aria-hidden>
          <Icon className={css.open} name="lock-open-outline" size={20} />
          <Icon className={css.closed} name="lock-closed" size={20} />
          <Icon className={css.up} name="chevron-up" size={18} />
        </span>
      )}
      <Pressable
        className={css.button}
        accessibilityLabel={mode === 'free' ? chat.send : chat.voice}
        // Writing goes on where it was.
        onMouseDown={event => event.preventDefault()}
        // A press by key; pointers are followed above.
        onPress={({ detail }) => {
          if (detail === 0) mode === 'free' ? onSend() : onStart('free')
        }}
        {...handlers}
      >
        <Icon
          name={mode === 'free' ? 'arrow-up' : held ? 'mic' : 'mic-outline'}
          size={held ? 32 : COMPOSER_ICON}
        />
      </Pressable>
    </div>
  )
}
