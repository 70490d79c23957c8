import { memo } from 'react'
import { useFormat } from '@/i18n/format'
import { shownText } from '@/lib/reactions/objectionable'
import measures from '@/ui/chat/metrics.module.css'
import { RichText } from '@/ui/text/RichText'
import css from './Bubble.module.css'
import type { BubbleProps } from './bubble-props'
import { sameBubble } from './same-bubble'

/** One message of a chat or channel. */
export const Bubble = memo(function Bubble(props: BubbleProps) {
  const { message, feed = false, onLink, onTag, onMention } = props
  const own = message.mine && !feed
  const { clock } = useFormat()
  return (
    <div className={`${css.row} ${own ? css.own : ''}`}>
      <div className={`${measures.bubble} ${css.bubble}`}>
        <RichText
          body={shownText(message.body, message.mine)}
          style={own ? { color: '#fff' } : undefined}
          tagColor={own ? '#fff' : undefined}
          onFill={own}
          {...{ onLink, onTag, onMention }}
        />
        <time className={css.time}>{clock(message.createdAt)}</time>
      </div>
    </div>
  )
}, sameBubble)
