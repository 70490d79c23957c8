/*
 * Draws one message found by the search: avatar, chat title, time, author and the part of the text
 * with the sought words marked. What it knows of the chat comes from the list's own row where
 * there is one, and otherwise from the hit itself. The row is memoised with its own comparison,
 * which looks at the query and at the fields of the hit and the chat rather than at object
 * identity, so equal results that arrive as new objects don't draw it again.
 */
import { memo } from 'react'
import { useFormat } from '@/i18n/format'
import { useStartI18n } from '@/i18n/start'
import type { MessageHit } from '@/lib/messenger/areas/messages'
import { isSavedChat } from '@/lib/messenger/chat-title'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import { sameFields } from '@/lib/messenger/same-fields'
import { soughtWords } from '@/lib/text/snippet'
import { useByClock } from '@/lib/today'
import { useChatTitle } from '@/ui/chat/useChatTitle'
import { Avatar } from '@/ui/kit/Avatar'
import { Txt } from '@/ui/kit/Txt'
import { Searched } from '@/ui/text/Found'
import { hitWords } from './hit-words'
import { AVATAR } from './metrics'
import css from './rows.module.css'
import { SwipeRow } from './SwipeRow'

type Props = {
  hit: MessageHit
  /** Its chat, when that is in the list. */
  chat?: ConversationRow
  /**
   * The text as typed; `soughtWords` turns it into the words to mark.
   */
  query: string
  /**
   * Not part of the memo comparison: a new function alone doesn't redraw the row, which goes on
   * calling the old one. Pass one that stays valid.
   */
  onOpen: (hit: MessageHit) => void
}

/** A message that the search found. */
export const HitRow = memo(
  function HitRow({ hit, chat, query, onOpen }: Props) {
    const { text } = useStartI18n()
    const { listTime } = useFormat()
    const titleOf = useChatTitle()
    // For a hit whose chat isn't in the list, all three come from the hit. `kind` also decides
    // below whether an author stands before the text: in a group "name: text", in a channel the
    // text alone.
    const { initials, avatarUrl, kind } = chat ?? hit
    // A post is its channel's.
    const author = kind !== 'channel' && (hit.mine ? text.chats.you : hit.authorName)
    return (
      <SwipeRow className={css.row} onPress={() => onOpen(hit)}>
        <span className={css.avatar}>
          <Avatar
            size={AVATAR}
            label={initials}
            color={chat?.avatarColor ?? hit.color}
            url={avatarUrl}
            group={kind === 'group'}
            channel={kind === 'channel'}
            saved={chat && isSavedChat(chat)}
          />
        </span>
        <span className={css.texts}>
          <span className={css.line}>
            <Txt variant="bodyStrong" className={css.title} numberOfLines={1}>
              {chat ? titleOf(chat) : hit.conversationTitle}
            </Txt>
            <Txt variant="caption" tone="faint" className={css.marks}>
              {useByClock(() => listTime(hit.createdAt))}
            </Txt>
          </span>
          <Txt variant="callout" tone="muted" className={css.words} numberOfLines={2}>
            {author && <span className={css.author}>{author}: </span>}
            <Searched text={hitWords(hit.body, query, text)} query={soughtWords(query)} />
          </Txt>
        </span>
      </SwipeRow>
    )
  },
  (before, after) =>
    before.query === after.query &&
    sameFields(before.hit, after.hit) &&
    (before.chat === after.chat || Boolean(before.chat && after.chat && sameFields(before.chat, after.chat))),
)
