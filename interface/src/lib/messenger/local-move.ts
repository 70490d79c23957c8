import type { QuickPreview } from './areas/conversations'
import { laterOf, microsOf } from './message-order'
import type { ConversationRow } from './records/conversation'

/**
 * The list after a new message, before any refresh: its chat goes on top of the unpinned ones, a pinned one keeps its
 * place. Null when the list can't tell: the chat isn't in it, or already shows this message or a later one.
 */
export function withNewMessage(
  rows: readonly ConversationRow[],
  { conversationId, mine, authorName, body, messageType, createdAt, endsAt }: QuickPreview,
  onScreen: boolean,
): ConversationRow[] | null {
  const place = rows.findIndex(({ id }) => id === conversationId)
  const row = rows[place]
  const time = microsOf(createdAt)
  if (!row || time === null || (microsOf(row.updatedAt) ?? 0) >= time) return null
  const moved: ConversationRow = {
    ...row,
    preview: body,
    previewType: messageType,
    previewAuthor: row.kind === 'group' && !mine ? authorName?.split(' ')[0] : undefined,
    previewMine: mine,
    previewRead: mine ? false : undefined,
    previewEndsAt: endsAt,
    updatedAt: createdAt,
    // Whoever writes is there, unless they don't want it known.
    peerLastSeenAt: mine || !row.peerLastSeenAt ? row.peerLastSeenAt : laterOf(row.peerLastSeenAt, createdAt),
    unread: mine || onScreen ? row.unread : row.unread + 1,
  }
  const others = rows.toSpliced(place, 1)
  const firstUnpinned = others.findIndex(({ pinned }) => !pinned)
  const top = firstUnpinned < 0 ? others.length : firstUnpinned
  return others.toSpliced(row.pinned ? place : top, 0, moved)
}
