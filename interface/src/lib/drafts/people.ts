import { isPlain } from '@/lib/messenger/untrusted'
import { storage } from '@/lib/storage/storage'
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
  if (Object.keys(next).length) storage.setJson(DRAFT_PEOPLE_KEY, next)
  else storage.remove(DRAFT_PEOPLE_KEY)
}
