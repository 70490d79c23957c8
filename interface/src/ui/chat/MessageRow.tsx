/*
 * Turns one row of the history into what is drawn for it. Row picks the drawing by kind; for an
 * ordinary message, Message binds the chat's shared actions to that message's id, takes away those
 * that a rule refuses, and lets the chat's parts add props and wrap the bubble. The live state is
 * read through body.use, while handlers ask body.now() when they run.
 */
import { memo, useMemo, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import type { HistoryRow, MessageRow } from '@/lib/messenger/history-rows'
import { isDraft } from '@/lib/messenger/ids'
import { useDoubleTapReaction } from '@/lib/reactions/reactions'
import { useAttempt } from '@/ui/kit/useAttempt'
import { Bubble } from '@/ui/message/Bubble'
import type { BubbleProps } from '@/ui/message/bubble-props'
import type { ChatActions } from './chat-actions'
import { type ChatBody, type ChatNow, useBody } from './chat-body'
import {
  DaySeparator,
  isServiceNotice,
  JoinNotice,
  ServiceNotice,
  UnreadDivider,
  WAVE_STICKER,
} from './notices'
import { type ChatPart, perChat } from './parts'

type Name = keyof ChatActions

/** When a callback is given at all; those that aren't here always are. */
const ALLOWED: NonNullable<ChatPart['allowed']> = {
  // Needs both: a chat in which one can write, and a message that isn't a draft.
  onSwipeReply: ({ id }, { canCompose }) => canCompose && !isDraft(id),
  // A parent that is still pending counts too, so the quote can already be pressed.
  onJump: ({ parent, parentPending }) => Boolean(parent || parentPending),
  // Outside groups, and for one's own or imported messages, there is no author to open.
  onOpenAuthor: ({ message: { senderId, mine, imported } }, { conversation }) =>
    conversation?.kind === 'group' && Boolean(senderId) && !mine && !imported,
}

/** The bubble's callbacks: they know their message's id and nothing else. */
const bind = (actions: ChatActions, id: string) =>
  Object.fromEntries(
    Object.entries(actions).map(([name, act]) => [
      name,
      (...given: unknown[]) => (act as (...all: unknown[]) => unknown)(id, ...given),
    ]),
  ) as Pick<BubbleProps, 'onReact' | 'onLink' | Name>

/**
 * Flattens the rules into pairs of callback name and test. A name can occur several times, here
 * and in the parts, and one refusal is enough: no rule can give back what another has refused.
 */
const rulesOf = perChat(({ parts }) =>
  [ALLOWED, ...parts.map(({ allowed = {} }) => allowed)].flatMap(rules => Object.entries(rules)),
)

/** The callbacks that the bubble doesn't get. */
const refusedFor = (body: ChatBody, row: MessageRow, now: ChatNow) =>
  Object.fromEntries(
    rulesOf(body).flatMap(([name, isAllowed]) => (isAllowed(row, now) ? [] : [[name, true]])),
  )

/** What the features show on a bubble. */
const useParts = (body: ChatBody, row: MessageRow): Partial<BubbleProps> =>
  // biome-ignore lint/correctness/useHookAtTopLevel: a chat keeps its parts
  Object.assign({}, ...body.parts.map(part => part.useBubble?.(row, body)))

function Message({ row, isFresh }: { row: MessageRow; isFresh: Props['isFresh'] }) {
  const body = useBody()
  const { id, message, parent, parentPending, headed, tailed } = row
  // The first answer is kept for as long as the row is mounted, so later renders don't change it.
  const [fresh] = useState(() => isFresh(id))
  // Keeps the same functions until the chat or the id changes. Each puts the id in front: a
  // bubble's onReact(emoji) arrives as onReact(id, emoji).
  const bound = useMemo(() => bind(body.actions, id), [body, id])
  const double = useDoubleTapReaction()
  const refused = body.use(now => refusedFor(body, row, now))
  const chat = body.use(({ conversation, flash, selection }) => ({
    perAuthor: conversation?.kind === 'group',
    feed: conversation?.kind === 'channel',
    peerLabel: conversation?.initials || '·',
    peerColor: conversation?.avatarColor,
    peerUrl: conversation?.avatarUrl,
    flash: flash === id,
    quickReaction: double.on && conversation && !selection ? double.emoji : undefined,
  }))
  // A copy, because the bound callbacks outlive this render: deleting from them directly would
  // lose a callback for good, even once its rule allows it again.
  const callbacks = { ...bound }
  for (const name in refused) delete callbacks[name as Name]
  // Later spreads win, so a part can replace any prop set before it, callbacks included.
  let bubble = (
    <Bubble
      {...callbacks}
      {...chat}
      {...{ message, parent, parentPending, headed, tailed, fresh }}
      conversationId={body.id}
      {...useParts(body, row)}
    />
  )
  // Each part wraps what the parts before it have made: the last one with a Row ends up outermost.
  for (const { Row } of body.parts) if (Row) bubble = <Row row={row}>{bubble}</Row>
  return <article>{bubble}</article>
}

/** Somebody new: the others can greet them. */
function Joined({ row: { message } }: { row: MessageRow }) {
  const body = useBody()
  const { attempt } = useAttempt()
  // Waved is derived from the messages, not stored: any message of one's own that replies to this
  // notice counts, whatever it says.
  const greeting = body.use(({ session, canCompose }) => ({
    waved: session.messages.some(({ mine, replyToId }) => mine && replyToId === message.id),
    canWave: canCompose && !message.mine,
  }))
  async function wave() {
    haptics.tap()
    body.scrollToNewest()
    await attempt(() => body.now().session.sendSticker(WAVE_STICKER, message.id))
  }
  return <JoinNotice message={message} {...greeting} onWave={wave} />
}

type Props = {
  row: HistoryRow
  /** Asked once for each row that comes into view. */
  isFresh: (id: string) => boolean
  onDay: (time: string) => void
}

/** One row of the history: a message, or what stands between two. */
export const Row = memo(function Row({ row, isFresh, onDay }: Props) {
  const { chat } = useI18n().text
  // The order matters: day and unread rows are ruled out first, because only what remains has a
  // message to look into.
  if (row.kind === 'day')
    return <DaySeparator label={row.label} hint={chat.jumpToDate} onPress={() => onDay(row.at)} />
  if (row.kind === 'unread') return <UnreadDivider label={chat.unreadDivider} />
  if (!row.message.system) return <Message row={row} isFresh={isFresh} />
  return isServiceNotice(row.message) ? <ServiceNotice message={row.message} /> : <Joined row={row} />
})
