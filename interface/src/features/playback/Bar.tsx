/*
 * Shows what is playing in a strip, with its speed, a button to stop it and a line for how far it
 * has come. It draws from two stores: `playback` for the item and its state, `playbackClock` for
 * the time, which only `Line` reads. A press on the title leads to the message or its chat, by the
 * caller's handlers where they apply and by the router otherwise.
 */
import { useI18n } from '@/i18n/i18n'
import { useStore } from '@/lib/store'
import { router } from '@/router/router'
import { Glass } from '@/ui/backdrop/Glass'
import measures from '@/ui/chat/metrics.module.css'
import type { IconName } from '@/ui/kit/glyphs'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import css from './Bar.module.css'
import { stop } from './player'
import { type PlaybackItem, playback, playbackClock } from './playing'
import { Rate } from './Rate'

export type BarProps = {
  /** The chat and topic that it stands over. */
  here?: Pick<PlaybackItem, 'conversationId' | 'where'>
  /** Shows a message of that chat. */
  onHere?: (id: string) => void
  /**
   * Takes over from the router when the item belongs to another chat or topic.
   */
  onOpenTrack?: (conversationId: string, topic?: string) => void
}

export function Bar({ here, onHere, onOpenTrack }: BarProps) {
  const { chat } = useI18n().text
  const { current, playing, loading } = useStore(playback)
  // Nothing is current, so there is no strip. The hooks stand above this, as their order must not
  // change.
  if (!current) return null
  const { id, kind, title, conversationId, where: topic } = current
  const names = { voice: chat.voiceMessage, music: chat.musicTrack, note: chat.videoNote }
  let icon: IconName = kind === 'note' ? 'videocam' : 'volume-high'
  // A paused item shows this whatever its kind; one that loads keeps the icon of its kind.
  if (!playing && !loading) icon = 'pause'
  const open = () => {
    // Both must match: the same chat under another topic counts as elsewhere. Two missing topics
    // are equal.
    if (here?.conversationId === conversationId && here.where === topic) onHere?.(id)
    else if (onOpenTrack) onOpenTrack(conversationId, topic)
    else router.push({ pathname: '/chat/[id]', params: { id: conversationId, topic } })
  }
  return (
    <Glass className={css.bar} contentClassName={css.content}>
      <Pressable className={css.item} accessibilityLabel={title} onPress={open}>
        <span className={`${measures.pinStripe} ${css.stripe}`} />
        <Icon className={css.icon} name={icon} size={16} />
        <Txt className={css.kind} variant="caption" tone="muted">
          {names[kind]}
        </Txt>
        <Txt variant="calloutStrong" numberOfLines={1}>
          {title}
        </Txt>
      </Pressable>
      <Rate />
      <Pressable className={css.close} hitSlop={6} accessibilityLabel={chat.stopVoice} onPress={stop}>
        <Icon name="close" size={18} />
      </Pressable>
      <Line />
    </Glass>
  )
}

function Line() {
  // In whole percent: 31 of 90 seconds gives 34. Without a duration it is 0, which avoids dividing
  // by zero, and a position past the end stays at 100.
  const share = useStore(playbackClock, ({ position, duration }) =>
    duration > 0 ? Math.min(100, Math.round((100 * position) / duration)) : 0,
  )
  return <span className={css.line} style={{ width: `${share}%` }} data-contrast="colours" />
}
