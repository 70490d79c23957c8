import { later, passedSince } from '@/lib/timers'
import { onAccountLeft } from './account-scope'
import type { ConversationRow } from './records/conversation'

/** A mark that hangs must not hide a chat's unread messages for longer. */
const HOLD_MS = 15_000
const RELEASE_COUNTS_MS = 60_000

/** Each settles when it ends. */
const holds = new Map<string, Set<Promise<void>>>()
const releasedAt = new Map<string, number>()

/** While a chat is being marked as read, lists that were asked for before must not bring its badge back. */
export function holdRead(chatId: string): () => void {
  let end = () => {}
  const hold = new Promise<void>(done => {
    end = done
  })
  const held = holds.get(chatId) ?? new Set()
  holds.set(chatId, held.add(hold))

  const release = () => {
    stopWaiting()
    end()
    if (!held.delete(hold)) return
    if (!held.size) holds.delete(chatId)
    releasedAt.set(chatId, Date.now())
    for (const [id, at] of releasedAt) if (passedSince(at) > RELEASE_COUNTS_MS) releasedAt.delete(id)
  }
  const stopWaiting = later(HOLD_MS, release)
  return release
}

/** What is on its way would otherwise take back a mark as unread. */
export const readsEnded = (chatId: string) => Promise.all(holds.get(chatId) ?? [])

/** Whether the chat is being marked as read, or was since that time. */
export const readHeld = (chatId: string, since: number) =>
  holds.has(chatId) || passedSince(releasedAt.get(chatId) ?? Number.NEGATIVE_INFINITY) < passedSince(since)

/** The rows of a list that was asked for at `since`, and the chats whose old count it would have shown. */
export function keepReadZero(
  rows: readonly ConversationRow[],
  since: number,
): { list: readonly ConversationRow[]; masked: string[] } {
  const masked = rows.filter(({ id, unread }) => unread > 0 && readHeld(id, since)).map(({ id }) => id)
  if (!masked.length) return { list: rows, masked }
  return { list: rows.map(row => (masked.includes(row.id) ? { ...row, unread: 0 } : row)), masked }
}

onAccountLeft(() => {
  for (const held of holds.values()) held.clear()
  holds.clear()
  releasedAt.clear()
})
