import { rememberOriginal } from '@/lib/backend/files'
import { attachmentsOf } from '@/lib/media-kinds/photos'
import { readChat } from '@/lib/messenger/cache/chats'
import { isUnsent, withoutExpired } from '@/lib/messenger/chat-merge'
import { chatKey } from '@/lib/messenger/ids'
import { laterOf } from '@/lib/messenger/message-order'
import { CHAT_CACHE } from '@/lib/messenger/open-chats'
import { unsentOf } from '@/lib/messenger/send-queue'

/** What was sent from a page that is closed has an address which ended with it. */
function readClosed(chatId: string) {
  const entry = readChat(chatId)
  for (const { url, objectId } of entry?.messages.flatMap(attachmentsOf) ?? [])
    if (objectId) rememberOriginal(url, objectId)
  return entry
}

/** The newest messages as they were shown last, with all that still waits to be sent. */
export function readKept(chatId: string, topic: string | null | undefined) {
  const key = chatKey(chatId, topic)
  const entry = CHAT_CACHE.get(key) ?? (topic === undefined ? readClosed(chatId) : null)
  const waiting = new Map(unsentOf(key).map(message => [message.id, message]))
  const messages = withoutExpired(entry?.messages ?? []).flatMap(message => {
    if (!isUnsent(message)) return message
    const unsent = waiting.get(message.id)
    waiting.delete(message.id)
    return unsent ?? []
  })
  const first = messages.find(message => !isUnsent(message))
  return {
    entry,
    messages: [...messages, ...waiting.values()],
    // What stood before the first of them may not have been kept.
    complete: laterOf(entry?.complete ?? null, first?.createdAt ?? null),
  }
}
