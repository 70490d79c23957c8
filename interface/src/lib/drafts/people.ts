import { isPlain } from '@/lib/messenger/untrusted'
import { storage } from '@/lib/storage/storage'
import { storeSafely } from './last-writes'
import { DRAFT_PEOPLE_KEY } from './texts'

const read = (): Record<string, unknown> => {
  const stored = storage.getJson<unknown>(DRAFT_PEOPLE_KEY, null)
  return isPlain(stored) ? stored : {}
}

/** The direct chat in which something was begun to this person. The chat itself may be gone. */
export function chatBegunWith(personId: string): string | null {
  const chat = read()[personId]
  return typeof chat === 'string' ? chat : null
}

export function noteChatBegun(personId: string, chatId: string, isBegun: boolean) {
  const { [personId]: before, ...others } = read()
  if ((before === chatId) === isBegun) return
  const next = isBegun ? { ...others, [personId]: chatId } : others
  storeSafely(DRAFT_PEOPLE_KEY, Object.keys(next).length ? JSON.stringify(next) : null)
}
