/*
 * A round of signs for one message's sound: spinner, crossed microphone, pause or play. It reads
 * from `playback` whether this message is the current one, and leaves the press to the caller's
 * `onPress`; without one it is disabled.
 */
import { useI18n } from '@/i18n/i18n'
import { useStore } from '@/lib/store'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import css from './playback.module.css'
import { playback } from './playing'

type Props = {
  /** The message's. */
  id: string
  /** What it plays, for those who don't see it. */
  title?: string
  className?: string
  /** It is still being sent. */
  waits?: boolean
  empty?: boolean
  onPress?: () => void
}

export function PlayButton({ id, title, className = '', waits = false, empty = false, onPress }: Props) {
  const { chat } = useI18n().text
  const state = useStore(playback, ({ current, playing, loading }) => {
    // Any other message's button rests, whatever the player does. A paused message falls to
    // `resting` too, so it offers to play again.
    if (current?.id !== id) return 'resting'
    return playing ? 'playing' : loading ? 'loading' : 'resting'
  })
  const action = state === 'playing' ? chat.pauseVoice : chat.playVoice
  // Being empty goes before the title. With the title Intro, a resting button reads as the text of
  // `playVoice`, a colon and Intro.
  const label = empty ? chat.voiceEmptyBubble : title ? `${action}: ${title}` : action
  return (
    <Pressable
      className={`${css.play} ${className}`}
      accessibilityLabel={label}
      disabled={empty || waits || !onPress}
      onPress={onPress}
    >
      {waits || state === 'loading' ? (
        <Spinner />
      ) : empty ? (
        <Icon name="mic-off" size={22} />
      ) : state === 'playing' ? (
        <Icon name="pause" size={22} />
      ) : (
        <Icon className={css.playSign} name="play" size={22} />
      )}
    </Pressable>
  )
}
