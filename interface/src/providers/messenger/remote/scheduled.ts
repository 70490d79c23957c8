/*
 * Keeps messages that are to be sent later: scheduling, listing, managing and summing them up.
 * Queries go through mine, which covers the user's own pending and failed messages in one
 * conversation. The shared flags.scheduledMessages records whether the backend knows the feature;
 * once unsupported has turned it off, the reading methods answer null without a request.
 * Scheduling goes through leavePost and reports the same lack as not_ready.
 */
import type { ScheduledApi, ScheduledMessage } from '@/lib/messenger/areas/scheduled'
import { answerOf, where } from './core/answer'
import { flags } from './core/flags'
import type { Row } from './core/live'
import { createPhotoQueue } from './core/photo-queue'
import { leavePost } from './core/posting'
import { missingFunction, missingTable, type Refusal } from './core/refusals'
import type { Remote } from './core/remote'
import { askAs } from './media/sent'

const MOST = 200

/** Nothing of it is asked for again until the page is loaded anew. */
function unsupported(error: Refusal): boolean {
  // The text of the refusal is searched too, so an error that names the table counts as a missing
  // feature even without one of the known codes.
  const is = missingFunction(error) || missingTable(error) || /scheduled_messages/.test(error.message)
  if (is) flags.scheduledMessages = false
  return is
}

export function scheduled(remote: Remote) {
  const { db, me } = remote
  const photos = createPhotoQueue(db)

  // Failed messages are kept in, so that they can be shown and counted. The order by send_at is
  // relied on by scheduledSummary.
  const mine = (columns: string, conversationId: string) =>
    db
      .from('scheduled_messages')
      .select<string, Row>(columns)
      .eq('conversation_id', conversationId)
      .eq('author_id', me.id)
      .in('status', ['pending', 'failed'])
      .order('send_at')
      .limit(MOST)

  /** Null: this backend sends nothing later. */
  async function list(columns: string, conversationId: string): Promise<Row[] | null> {
    if (!flags.scheduledMessages) return null
    // The test does more than choose the answer: on a match it also turns the flag off. Other
    // errors are thrown on.
    return answerOf(mine(columns, conversationId)).catch(where(unsupported, null))
  }

  const messageOf = (row: Row, photos: ScheduledMessage['photos']): ScheduledMessage => ({
    id: row.id,
    conversationId: row.conversation_id,
    body: row.body ?? '',
    photos,
    sendAt: row.send_at,
    replyToId: row.reply_to ?? null,
    replyQuote: row.reply_quote ?? null,
    topicId: row.topic_id ?? null,
    status: row.status,
    error: row.error ?? null,
  })

  return {
    async scheduleMessage(conversationId, message, onUploaded) {
      const { body, sendAt, replyToId = null, quote, topicId = null } = message
      await leavePost(remote, {
        text: body,
        photos: message.photos,
        folder: `${conversationId}/`,
        at: sendAt,
        onUploaded,
        // A quote goes along only with a reply that has no photos, and one made of spaces becomes
        // null.
        send: (p_body, p_items) =>
          askAs(remote, 'schedule_message', {
            p_conversation: conversationId,
            p_body,
            p_send_at: sendAt,
            p_items,
            p_reply_to: replyToId,
            p_quote: (replyToId && !p_items.length && quote?.trim()) || null,
            p_topic: topicId,
          }),
        // The time is fetched under the name at, to match the field given above.
        waiting: () => mine('body, items, at:send_at', conversationId),
      }).catch(error => {
        // Called for its side effect as well: later reads then skip the request.
        throw unsupported(error) ? new Error('not_ready') : error
      })
    },
    async listScheduledMessages(conversationId) {
      const columns =
        'id, conversation_id, body, items, send_at, reply_to, reply_quote, topic_id, status, error'
      const rows = await list(columns, conversationId)
      // Null has to stay apart from an empty list: the one means that the feature is missing, the
      // other that nothing is waiting.
      if (!rows) return null
      const links = await photos.signed(rows)
      return rows.map(row => messageOf(row, photos.attachments(row.items, links)))
    },
    async manageScheduledMessage(id, action, sendAt = null) {
      await answerOf(db.rpc('manage_scheduled_message', { p_id: id, p_action: action, p_send_at: sendAt }))
    },
    async scheduledSummary(conversationId) {
      // A failed read gives an empty summary instead of an error; a missing feature still gives
      // null.
      const rows = await list('send_at, status', conversationId).catch((): Row[] => [])
      if (!rows) return null
      const pending = rows.filter(({ status }) => status === 'pending')
      // Pending rows are sorted by time, so the first is the next to go. One failed at 9:00 and
      // two pending at 10:00 and 11:00 give count 3, failed 1 and next 10:00.
      return {
        count: rows.length,
        failed: rows.length - pending.length,
        next: pending[0]?.send_at ?? null,
      }
    },
  } satisfies ScheduledApi
}
