/*
 * Remembers which message is pinned in a chat or topic and tells watchers when that changes.
 * Pinning, unpinning and deleting a message all update one map and then emit the key of the place.
 * Watchers compare the key with their own and read the map, so the map must be changed before the
 * emit. Only ids are stored; the message itself is looked up on reading.
 */
import { createEmitter } from '@/lib/emitter'
import type { PinsApi } from '@/lib/messenger/areas/pins'
import { chatKey } from '@/lib/messenger/ids'
import type { StoredMessage } from './core/records'
import { type DemoServices, isUnexpired } from './core/services'

const placeOf = (conversationId: string, topicId?: string | null) =>
  topicId ? chatKey(conversationId, topicId) : conversationId

/** One message a chat or topic, for as long as the page lives. */
export function pins({ messages, conversationOf, messageChanged }: DemoServices) {
  const pinned = new Map<string, string>()
  const changed = createEmitter<string>()

  // With topics switched off the message's topic is ignored, and the pin belongs to the whole
  // chat.
  const place = ({ conversationId, topicId }: StoredMessage) =>
    placeOf(conversationId, conversationOf(conversationId)?.topicsOn ? topicId : null)

  function unpin(place: string) {
    pinned.delete(place)
    changed.emit(place)
  }

  messageChanged.on(({ id, deleted }) => {
    // Runs over a copy because unpin deletes from the map. Changes other than deletion leave the
    // pin alone.
    for (const [place, messageId] of [...pinned]) if (deleted && messageId === id) unpin(place)
  })

  return {
    async pinnedMessage(conversationId, topicId) {
      const message = messages.find(pinned.get(placeOf(conversationId, topicId)) ?? '')
      // An expired message reads as no pin, though its entry stays in the map.
      if (!message || message.deleted || !isUnexpired(message)) return null
      const { id, body, sticker, attachment, createdAt } = message
      const type = sticker ? 'sticker' : attachment?.kind === 'image' ? 'image' : 'text'
      return { id, body, type, createdAt, canUnpin: true }
    },
    async pinMessage(messageId) {
      const message = messages.find(messageId)
      if (!message) return
      pinned.set(place(message), messageId)
      changed.emit(place(message))
    },
    async unpinMessage(conversationId, topicId) {
      unpin(placeOf(conversationId, topicId))
    },
    watchPinned: (conversationId, listener, topicId) =>
      changed.on(place => {
        if (place === placeOf(conversationId, topicId)) listener(pinned.get(place) ?? null)
      }),
  } satisfies PinsApi
}
