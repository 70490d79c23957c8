import { toHex } from '@/lib/crypto/bytes'
import { secureRandomBytes } from '@/lib/crypto/random'
import { uniqueNow } from './clock'

const DRAFT = 'draft-'
const GENERAL = 'general'

let drafts = 0

/** An id for a message that the page still has to send. */
export const newDraftId = () => `${DRAFT}${uniqueNow()}-${drafts++}`

/** The messenger has never heard of such an id: don't ask it. */
export const isDraft = (messageId: string) => messageId.startsWith(DRAFT)

/** Names what one chat screen shows: a whole chat, its general topic (null) or one topic. */
export function chatKey(conversationId: string, topicId?: string | null): string {
  return topicId === undefined ? conversationId : `${conversationId}~${topicId ?? GENERAL}`
}

export function readChatKey(key: string): { conversationId: string; topicId?: string | null } {
  const cut = key.indexOf('~')
  if (cut < 0) return { conversationId: key }
  const topic = key.slice(cut + 1)
  return { conversationId: key.slice(0, cut), topicId: topic === GENERAL ? null : topic }
}

/** A random version 4 identifier, also where the page is not served securely. */
export function newUuid(): string {
  const bytes = secureRandomBytes(16)
  bytes[6] = (bytes[6]! & 0x0f) | 0x40
  bytes[8] = (bytes[8]! & 0x3f) | 0x80
  return toHex(bytes).replace(/^(.{8})(.{4})(.{4})(.{4})(.{12})$/, '$1-$2-$3-$4-$5')
}
