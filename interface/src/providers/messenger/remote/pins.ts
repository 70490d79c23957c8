/*
 * Reads, sets and watches the pinned message of a chat or of one topic in it; a topic id, where
 * given, decides which of the two is meant. The watcher passes on just the id of the pin, and its
 * message has to be read separately.
 */
import type { PinnedMessage, PinsApi } from '@/lib/messenger/areas/pins'
import { answerOf, where } from './core/answer'
import { openLive, type Row } from './core/live'
import { missingFunction } from './core/refusals'
import type { Remote } from './core/remote'

const pinnedOf = (row: Row): PinnedMessage => ({
  id: row.id,
  body: row.body ?? '',
  type: row.message_type ?? 'text',
  createdAt: row.created_at,
  canUnpin: Boolean(row.can_unpin),
})

export const pins = ({ db }: Remote) =>
  ({
    async pinnedMessage(conversationId, topicId) {
      const call = topicId
        ? db.rpc('topic_pinned_message', { p_topic: topicId })
        : db.rpc('pinned_message', { p_conversation: conversationId })
      // A backend without the function counts as having nothing pinned; other errors go on to the
      // caller.
      const [row] = await answerOf(call).catch(where(missingFunction, []))
      return row ? pinnedOf(row) : null
    },
    async pinMessage(messageId) {
      await answerOf(db.rpc('pin_message', { p_message: messageId }))
    },
    async unpinMessage(conversationId, topicId) {
      const call = topicId
        ? db.rpc('unpin_topic', { p_topic: topicId })
        : db.rpc('unpin_message', { p_conversation: conversationId })
      await answerOf(call)
    },
    watchPinned(conversationId, listener, topicId) {
      // `undefined` means nothing told yet, which differs from null, "nothing pinned".
      let told: string | null | undefined
      const place = topicId
        ? { table: 'conversation_topics', filter: `id=eq.${topicId}` }
        : { table: 'conversations', filter: `id=eq.${conversationId}` }
      const hear = ({ pinned_message_id }: Row) => {
        const pinned = pinned_message_id || null
        // The row also changes for other reasons, and those updates carry the same pin.
        if (pinned === told) return
        told = pinned
        listener(pinned)
      }
      const missed = () => {
        // Forgetting the last pin lets the next update through even if the pin is the same as
        // before the gap.
        told = undefined
        listener(null)
      }
      const topic = `pinned:${conversationId}:${topicId ?? 'chat'}`
      return openLive(db, topic, [{ event: 'UPDATE', ...place, hear }], { missed })
    },
  }) satisfies PinsApi
