/*
 * Forwards new and changed messages to the watcher of one chat. The events cover all chats, so
 * each message is looked up by id to learn its chat; one that isn't found is passed over.
 */
import type { MessagesApi } from '@/lib/messenger/areas/messages'
import type { DemoServices } from './core/services'

/** What of `messages` must answer at once: the rest loads later. */
export function watching({ messages, messageAdded, messageChanged }: DemoServices) {
  const isIn = (conversationId: string, messageId: string) =>
    messages.find(messageId)?.conversationId === conversationId
  return {
    canHideMessages: () => true,
    watchMessages(conversationId, onInsert, onUpdate) {
      const stops = [
        messageAdded.on(message => {
          if (isIn(conversationId, message.id)) onInsert(message)
        }),
        messageChanged.on(patch => {
          if (isIn(conversationId, patch.id)) onUpdate?.(patch)
        }),
      ]
      // One call ends both subscriptions.
      return () => {
        for (const stop of stops) stop()
      }
    },
  } satisfies Partial<MessagesApi>
}
