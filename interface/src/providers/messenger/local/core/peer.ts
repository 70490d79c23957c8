/*
 * Imitates the other side of a conversation: it picks who answers, shows them typing after half a
 * second and at 2.2 seconds puts a random reply into the same topic. The checks run once, before
 * either timer is set.
 */
import { uniqueNow } from '@/lib/messenger/clock'
import { markAllRead } from './message-book'
import { type DemoServices, isoOf } from './services'
import { replies } from './texts'

const TYPES_AFTER_MS = 500
const ANSWERS_AFTER_MS = 2200

/** Somebody else in the chat reads what I wrote, types and answers. Nobody does in a channel or one's own chat. */
export function simulatePeerReply(services: DemoServices, conversationId: string, topicId: string | null) {
  const { messages, timers, typingChanged } = services
  const conversation = services.conversationOf(conversationId)
  if (!conversation || conversation.kind === 'channel') return
  const peer = services.peerOf(conversation)
  if (!peer) return
  const topic = conversation.topics?.find(({ id }) => id === topicId)
  // A closed topic silences a plain member, while an owner or admin still answers there.
  if (topic?.closed && services.roleOf(conversation, peer) === 'member') return

  const [name = 'Собеседник'] = services.personOf(peer)?.displayName.split(' ') ?? []
  timers.later(TYPES_AFTER_MS, () => typingChanged.emit({ conversationId, names: [name] }))
  timers.later(ANSWERS_AFTER_MS, () => {
    typingChanged.emit({ conversationId, names: [] })
    // Comes before `add`, whose save then covers the read marks too: markAllRead itself saves
    // nothing.
    markAllRead(messages, conversationId, 'mine')
    const now = uniqueNow()
    const answer = services.add({
      id: `local-${now}-r`,
      conversationId,
      senderId: peer,
      createdAt: isoOf(now),
      body: replies[Math.floor(Math.random() * replies.length)]!,
      read: true,
      topicId,
    })
    // `add` stores and saves without announcing the message, so listeners learn of it here.
    services.messageAdded.emit(answer)
  })
}
