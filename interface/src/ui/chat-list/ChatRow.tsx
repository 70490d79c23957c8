/*
 * Draws one chat in the list: avatar, title line with its marks, and below it either a draft or
 * the last message. `ChatRow` is memoised on the record and a few props, while drafts, mutes,
 * notes, unsent marks and presence come from hooks, which can redraw the parts that use them
 * without a new record. `SwipeRow` handles the gestures, and what it is given depends on whether
 * chats are being selected. The smaller components split the row so that such a change redraws as
 * little as possible.
 */
import { memo } from 'react'
import { useFormat } from '@/i18n/format'
import { useStartI18n } from '@/i18n/start'
import { type DraftMark, useDraftMark } from '@/lib/drafts/mark'
import { useMuted } from '@/lib/messenger/mutes'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import { isReadOnly } from '@/lib/messenger/rights'
import { sameFields } from '@/lib/messenger/same-fields'
import { useUnsentMark } from '@/lib/messenger/unsent-mark'
import { useObjectionableFilter } from '@/lib/reactions/objectionable'
import { usePersonNote } from '@/providers/messenger/person-notes'
import { BotBadge } from '@/ui/badges/BotBadge'
import { VerifiedBadge } from '@/ui/badges/VerifiedBadge'
import { ChatAvatar } from '@/ui/chat/ChatAvatar'
import { useChatTitle } from '@/ui/chat/useChatTitle'
import { useOnline } from '@/ui/chat/useOnline'
import { Badge } from '@/ui/kit/Badge'
import { Icon } from '@/ui/kit/Icon'
import { RowSkeleton } from '@/ui/kit/Skeleton'
import { Txt } from '@/ui/kit/Txt'
import { Searched } from '@/ui/text/Found'
import { AVATAR, WORN_AVATAR } from './metrics'
import { previewOf } from './preview'
import css from './rows.module.css'
import { SwipeRow } from './SwipeRow'

/**
 * `today` is not read by the component. It takes part in the comparison below, and that alone
 * makes the row draw its time again.
 */
type Props = {
  item: ConversationRow
  /** The chat is open beside the list. */
  active?: boolean
  /** While chats are being selected: whether this one is. */
  picked?: boolean
  /** What the chats are searched for. */
  query?: string
  /** The row's time is written anew when it changes. */
  today?: string
  /** These are those of the row's last drawing: they may remember nothing that changes. */
  onOpen: (chatId: string) => void
  /**
   * The rectangle is where the row stood, so that a preview can be placed by it.
   */
  onPeek: (chatId: string, row: DOMRect) => void
  /**
   * Without it `SwipeRow` gets no `onDelete` at all, instead of one that does nothing.
   */
  onRemove?: (chatId: string) => void
  onPick?: (chatId: string) => void
}

/** A chat in the list. It is drawn again only when something in its record has changed. */
export const ChatRow = memo(
  function ChatRow({ item, active = false, picked, query, onOpen, onPeek, onRemove, onPick }: Props) {
    const { text } = useStartI18n()
    const { id } = item
    // `picked` has three states: undefined means no selection is going on, while false means this
    // chat could be picked but isn't. Testing it for truth would mix these up.
    const picking = picked !== undefined
    const kept = useDraftMark(id)
    // A chat the user can't write in shows its last message even if a draft is still kept for it.
    // The hook above runs in either case, as hooks must not be conditional.
    const draft = isReadOnly(item) ? null : kept
    const look = [css.row, picking && css.picking, picked && css.picked].filter(Boolean).join(' ')
    return (
      <SwipeRow
        className={look}
        active={active}
        accessibilityLabel={text.chats.remove}
        {...(picking
          ? { accessibilityRole: 'checkbox', 'aria-checked': picked, onPress: () => onPick?.(id) }
          : {
              // While selecting, a press toggles the chat, and peeking and deleting are not passed
              // on, so neither can happen by accident. These handlers apply outside of selection.
              onPress: () => onOpen(id),
              onPeek: row => onPeek(id, row),
              onDelete: onRemove && (() => onRemove(id)),
            })}
      >
        <span className={css.slot}>
          <span className={css.check}>{picking && <Icon name="checkmark" size={15} />}</span>
        </span>
        <Face item={item} />
        <span className={css.texts}>
          <FirstLine item={item} query={query} drafted={Boolean(draft && !active)} />
          <span className={css.below}>
            {draft && !active ? <Draft {...draft} /> : <LastWords item={item} query={query} />}
            <Badge count={item.unread} className={css.unread} />
          </span>
        </span>
      </SwipeRow>
    )
  },
  (before, after) =>
    before.active === after.active &&
    before.picked === after.picked &&
    before.today === after.today &&
    before.query === after.query &&
    sameFields(before.item, after.item),
)

function Face({ item }: { item: ConversationRow }) {
  const { kind, peerIsBot, peerLastSeenAt } = item
  // Presence is asked for people alone. Groups, channels and bots pass null, which keeps the hook
  // call unconditional.
  const online = useOnline(kind === 'dm' && !peerIsBot ? peerLastSeenAt : null)
  return (
    <span className={css.avatar}>
      <ChatAvatar chat={item} size={AVATAR} decoration={item.decoration} worn={WORN_AVATAR} online={online} />
    </span>
  )
}

type LineProps = { item: ConversationRow; query: string | undefined }

/**
 * `drafted` says that the line below shows a draft. It is false for the open chat, whose row keeps
 * showing the last message.
 */
function FirstLine({ item, query, drafted }: LineProps & { drafted: boolean }) {
  const { text } = useStartI18n()
  const { listTime } = useFormat()
  const titleOf = useChatTitle()
  const muted = useMuted(item.id, item.muted)
  // A note belongs to a person, so chats other than direct ones ask for null.
  const note = usePersonNote(item.kind === 'dm' ? item.peerId : null)
  const unsent = useUnsentMark(item.id)
  // Ticks speak of the user's own last message, so they need one that is there and shown below. A
  // draft in its place hides them, and an unsent message puts a clock or an alert there instead.
  // With ticks shown, `previewRead` chooses the double one.
  const ticks = item.previewMine && item.preview && !drafted && !unsent
  return (
    <span className={css.line}>
      <Txt variant="bodyStrong" className={css.title} numberOfLines={1}>
        <Searched text={titleOf(item)} query={query} />
      </Txt>
      {item.peerIsBot && <BotBadge label={text.bots.badge} />}
      {item.kind === 'channel' && <VerifiedBadge conversationId={item.id} size={15} />}
      {note && (
        <span className={css.note}>
          <Txt variant="caption" tone="faint" numberOfLines={1}>
            {note}
          </Txt>
        </span>
      )}
      <span className={css.marks}>
        {item.pinned && <Icon name="pin" size={13} />}
        {muted && <Icon name="notifications-off" size={14} accessibilityLabel={text.about.soundOff} />}
        {unsent === 'pending' && <Icon name="time-outline" size={15} />}
        {unsent === 'failed' && (
          <Icon
            className={css.failed}
            name="alert-circle"
            size={16}
            accessibilityLabel={text.chat.notSentTitle}
          />
        )}
        {ticks && (
          <Icon className={css.ticks} name={item.previewRead ? 'checkmark-done' : 'checkmark'} size={16} />
        )}
        <Txt variant="caption" tone="faint">
          {listTime(item.updatedAt)}
        </Txt>
      </span>
    </span>
  )
}

function LastWords({ item, query }: LineProps) {
  const { text } = useStartI18n()
  // Its change alone draws the words again.
  useObjectionableFilter()
  // `author` can be empty, and then the words stand without a name and colon. The query is marked
  // in the words, not in the author's name.
  const { author, words } = previewOf(item, text)
  return (
    <Txt variant="callout" tone="muted" className={css.words} numberOfLines={2}>
      {author && <span className={css.author}>{author}: </span>}
      <Searched text={words} query={query} />
    </Txt>
  )
}

/**
 * The draft's `text` is renamed to `words` because `text` is the dictionary here. Photos come
 * first, then the words, joined by a dot; no photos or no words leaves that part out together with
 * the dot.
 */
function Draft({ text: words, photos }: DraftMark) {
  const { text } = useStartI18n()
  const format = useFormat()
  return (
    <Txt variant="callout" tone="muted" className={css.words} numberOfLines={2}>
      <span className={css.draft}>{text.chats.draft}: </span>
      {[photos > 0 && format.photos(photos), words].filter(Boolean).join(' · ')}
    </Txt>
  )
}

/** Stands for a chat until the list is there. */
export const ChatSkeleton = () => <RowSkeleton size={AVATAR} minHeight={84} />
