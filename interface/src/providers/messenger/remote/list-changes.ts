import type { ChangeCheck, QuickPreview } from '@/lib/messenger/areas/conversations'
import { microsOf } from '@/lib/messenger/message-order'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import { asText } from '@/lib/messenger/untrusted'
import type { Row } from './core/live'

/** A change of a row of one of these tables. */
export type Change = { table: keyof typeof rules; event: 'INSERT' | 'UPDATE' | 'DELETE'; row: Row }

/** To the millisecond: not every way a time takes keeps more. */
function stampOf(time: unknown): number | null {
  const micros = microsOf(asText(time))
  return micros === null ? null : Math.floor(micros / 1000)
}

/** Others in a group don't show in the list; the other one of a direct chat does, and so do their read marks. */
function memberMatters({ event, row }: Change, myId: string, shown: ConversationRow | undefined): boolean {
  if (!row.user_id || row.user_id === myId || !row.conversation_id) return true
  if (shown?.kind === 'dm' && event !== 'UPDATE') return true
  return event === 'UPDATE' && shown?.previewMine === true && !shown.previewRead
}

function messageMatters({ event, row }: Change, myId: string, shown: ConversationRow | undefined): boolean {
  if (event === 'INSERT' && row.imported_from) return false
  if (event !== 'UPDATE' || !row.conversation_id) return true
  if (!shown) return false
  const [written, last] = [stampOf(row.created_at), stampOf(shown.updatedAt)]
  if (written === null || last === null || written > last) return true
  // An unread one that is gone lowers the count.
  if (written < last) return Boolean(row.deleted_at) && shown.unread > 0 && row.sender_id !== myId
  if (row.deleted_at || row.body === undefined || !shown.previewType) return true
  return asText(row.body) !== shown.preview || (asText(row.message_type) || 'text') !== shown.previewType
}

/** A hosted backend tells of each message here as well. */
function chatMatters({ row }: Change, _: string, shown: ConversationRow | undefined): boolean {
  if (!shown || shown.kind === 'dm') return false
  return (
    asText(row.title) !== shown.title ||
    row.avatar_url !== shown.avatarUrl ||
    (row.decoration ?? null) !== (shown.decoration ?? null)
  )
}

const rules = {
  messages: messageMatters,
  message_hidden: (_: Change, __: string, shown: ConversationRow | undefined) => shown !== undefined,
  conversation_members: memberMatters,
  conversations: chatMatters,
}

/** Whether the change can alter the list, which may have moved on by the time it is asked. */
export const changeCheck =
  (change: Change, myId: string): ChangeCheck =>
  rowOf =>
    rules[change.table](change, myId, rowOf(asText(change.row.conversation_id)))

/** The message that was deleted, or hidden for me. */
export function goneMessage({ table, event, row }: Change): string | null {
  if (table === 'message_hidden') return asText(row.message_id)
  return table === 'messages' && (event === 'DELETE' || row.deleted_at) ? asText(row.id) : null
}

/** What a new message tells the list at once. */
export function quickPreviewOf(
  { table, event, row }: Change,
  myId: string,
  nameOf: (userId: string) => string | undefined,
): QuickPreview | undefined {
  const { conversation_id, created_at, deleted_at, imported_from, sender_id } = row
  if (table !== 'messages' || event !== 'INSERT' || deleted_at || imported_from) return
  if (typeof conversation_id !== 'string' || typeof created_at !== 'string') return
  return {
    conversationId: conversation_id,
    mine: sender_id === myId,
    authorName: nameOf(sender_id),
    body: asText(row.body),
    messageType: asText(row.message_type) || 'text',
    createdAt: created_at,
    endsAt: asText(row.expires_at) || undefined,
  }
}
