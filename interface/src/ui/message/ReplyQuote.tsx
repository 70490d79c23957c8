import type { CSSProperties } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import type { MessageView } from '@/lib/messenger/records/message'
import { shownText } from '@/lib/reactions/objectionable'
import { quotePlain } from '@/lib/text/rich'
import { shownName } from '@/providers/messenger/contact-names'
import { usePalette } from '@/theme/provider'
import { nameTone } from '@/theme/tokens'
import measures from '@/ui/chat/metrics.module.css'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import type { BubbleProps } from './bubble-props'
import css from './Header.module.css'
import { QuoteThumbView } from './QuoteThumbView'
import { quoteLine, quoteThumb } from './quotes'

/** A contact's own name for them; imported messages name people whom nobody here knows. */
const nameOf = ({ mine, imported, senderId, senderName = '' }: MessageView) =>
  mine || imported ? senderName : shownName(senderId, senderName)

type Props = Pick<BubbleProps, 'message' | 'parent' | 'parentPending' | 'onJump'> & {
  /** In one's own filled bubble. */
  filled: boolean
}

/** The message that this one answers, or the words of it that were quoted. */
export function ReplyQuote({ message, parent, parentPending, onJump, filled }: Props) {
  const { text } = useI18n()
  const { photos } = useFormat()
  const { scheme } = usePalette()
  const quote = message.replyQuote?.trim()
  const tone = nameTone(parent?.senderNameColor, scheme, filled)
  const thumb = parent && !quote ? quoteThumb(parent) : null
  const missing = parentPending ? '…' : text.chat.replyGone
  const shown = (words: string) => shownText(words, parent?.mine ?? false)
  return (
    <Pressable
      className={`${measures.quote} ${css.quote} ${tone ? css.toned : ''}`}
      style={{ '--tone': tone } as CSSProperties}
      disabled={!onJump}
      onPress={onJump}
    >
      {thumb && <QuoteThumbView thumb={thumb} />}
      <span className={css.quoted}>
        <Txt className={css.author} variant="caption" numberOfLines={1}>
          {parent ? nameOf(parent) : missing}
        </Txt>
        {/* Only the message tells which of its words are hidden. */}
        {quote && parent ? (
          <Txt className={css.excerpt} variant="callout" numberOfLines={4}>
            {shown(quotePlain(quote, parent.body))}
          </Txt>
        ) : (
          (parent || parentPending) && (
            <Txt className={css.excerpt} variant="callout" numberOfLines={2}>
              {/* Its line is there before its words, or the chat would move when they come. */}
              {parent ? shown(quoteLine(parent, text, photos)) : '\u00a0'}
            </Txt>
          )
        )}
      </span>
      {quote && parent && (
        <span className={css.quoteMark} aria-hidden>
          ”
        </span>
      )}
    </Pressable>
  )
}
