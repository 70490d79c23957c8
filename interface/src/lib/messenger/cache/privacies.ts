import type { ChatPrivacy } from '@/lib/messenger/areas/privacy'
import { isPlain } from '@/lib/messenger/untrusted'
import { sameValue } from '@/lib/same-value'
import { storage } from '@/lib/storage/storage'
import { PRIVACY_KEY } from './chats'

const CHATS = 200

/** Null: the server has no such choice. Undefined: nobody knows yet. */
export type KnownPrivacy = ChatPrivacy | null | undefined

/** Nothing may be copied, saved, forwarded or photographed, which holds as well while nobody knows. */
export const isGuarded = (privacy: KnownPrivacy) => privacy === undefined || privacy?.protected === true

function readAll(): Record<string, ChatPrivacy | null> {
  const stored = storage.getJson<unknown>(PRIVACY_KEY, null)
  return isPlain(stored) ? (stored as Record<string, ChatPrivacy | null>) : {}
}

/** How a chat was protected when that was last known: it holds until the server answers, or without a line. */
export const keptPrivacy = (chatId: string): KnownPrivacy => readAll()[chatId]

export function keepPrivacy(chatId: string, privacy: ChatPrivacy | null) {
  const { [chatId]: before, ...others } = readAll()
  if (sameValue(before, privacy)) return
  const newest = Object.entries(others).slice(1 - CHATS)
  storage.setJson(PRIVACY_KEY, { ...Object.fromEntries(newest), [chatId]: privacy })
}
