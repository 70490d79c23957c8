import { useEffect, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import { createSetting } from '@/lib/storage/setting'
import { useStore } from '@/lib/store'
import { every, later } from '@/lib/timers'
import { COMPOSER_ICON } from '@/ui/chat/metrics'
import type { IconName } from '@/ui/kit/glyphs'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { buttonOffset, LOCK_DISTANCE, type Offset } from './gesture'
import type { RecordingState } from './recording'
import css from './recording.module.css'
import { type MicCalls, type MicKind, usePress } from './use-press'

const LEVEL_MS = 90
const HINT_MS = 2200

const lastKind = createSetting('velmo.mic.kind', (text): MicKind => (text === 'video' ? 'video' : 'voice'))

const glyphs: Record<MicKind, [rests: IconName, held: IconName]> = {
  voice: ['mic-outline', 'mic'],
  video: ['videocam-outline', 'videocam'],
}

type Props = MicCalls & {
  mode: RecordingState['mode']
  /** In decibels. */
  level: () => number | undefined
  /** A tap then changes between voice and video, and only a hold records. */
  canVideo?: boolean
}

/** Held, it records until it is let go; a slide up goes on without the finger, one to the left throws it away. */
export function MicButton({ mode, level, canVideo = false, ...calls }: Props) {
  const { chat } = useI18n().text
  const whole = useRef<HTMLDivElement>(null)
  const chosen = useStore(lastKind)
  const kind = canVideo ? chosen : 'voice'
  const [hint, setHint] = useState<readonly string[]>([])
  useEffect(() => (hint.length ? later(HINT_MS, () => setHint([])) : undefined), [hint])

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
    setHint([])
    const measure = () => put('--level', Math.min(1, Math.max(0, ((level() ?? -55) + 55) / 45)))
    const stop = every(LEVEL_MS, measure)
    return () => {
      stop()
      put('--level', 0)
      follow({ x: 0, y: 0 })
    }
  }, [held])

  function change() {
    const next = kind === 'voice' ? 'video' : 'voice'
    haptics.select()
    lastKind.set(next)
    setHint([next === 'voice' ? chat.micHoldVoice : chat.micHoldVideo])
  }
  function tap() {
    // Whoever taps the microphone may have meant to speak: only the second tap changes it.
    if (kind === 'video' || hint.length) return change()
    haptics.select()
    setHint([chat.micHoldVoice, chat.micTapAgainVideo])
  }
  const press = usePress({ ...calls, mode, kind, follow, onTap: canVideo ? tap : undefined })

  const free = mode === 'free'
  return (
    <div ref={whole} className={css.mic} data-mode={mode}>
      {held && (
        <span className={css.capsule} aria-hidden>
          <Icon className={css.open} name="lock-open-outline" size={20} />
          <Icon className={css.closed} name="lock-closed" size={20} />
          <Icon className={css.up} name="chevron-up" size={18} />
        </span>
      )}
      {hint.length > 0 && (
        <span className={css.bubble} role="status">
          {hint.map(line => (
            <span key={line}>{line}</span>
          ))}
        </span>
      )}
      <Pressable
        className={css.button}
        accessibilityLabel={free ? chat.send : kind === 'voice' ? chat.voice : chat.videoNote}
        aria-description={canVideo && !free ? chat.micSwitchHint : undefined}
        // Writing goes on where it was.
        onMouseDown={event => event.preventDefault()}
        // A press by key; pointers are followed by `usePress`.
        onPress={({ detail }) => {
          if (detail === 0) free ? calls.onSend() : calls.onStart('free', kind)
        }}
        onMenu={canVideo && !free ? change : undefined}
        {...press}
      >
        <Icon name={free ? 'arrow-up' : glyphs[kind][held ? 1 : 0]} size={held ? 32 : COMPOSER_ICON} />
      </Pressable>
    </div>
  )
}
