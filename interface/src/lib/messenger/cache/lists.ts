import { areaEpoch } from '@/lib/messenger/account-scope'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import { isPlain } from '@/lib/messenger/untrusted'
import { pageKeys, storage, storedChars } from '@/lib/storage/storage'
import { cutText } from '@/lib/text/cut'
import { writeSoon } from './write-queue'

export const LIST_KEY = 'velmo.cache.list'
export const FEED_KEY = 'velmo.cache.feed'

const ROWS_OF_A_KIND = 100
const PREVIEW_LENGTH = 300

export const asList = <T>(stored: unknown): T[] | null =>
  Array.isArray(stored) && stored.length > 0 && stored.every(isPlain) ? (stored as T[]) : null

/** The chats as they were last seen, or null. */
export const readConversations = () => asList<ConversationRow>(storage.getJson<unknown>(LIST_KEY, null))

/** The rows as they are stored: the first hundred of each kind, with short previews. */
export function diskConversations(rows: readonly ConversationRow[]): readonly ConversationRow[] {
  const counts = new Map<string, number>()
  let changed = false
  const kept: ConversationRow[] = []
  for (const row of rows) {
    const { kind, preview, previewType = 'text' } = row
    const count = (counts.get(kind) ?? 0) + 1
    counts.set(kind, count)
    const long = previewType === 'text' && preview?.length > PREVIEW_LENGTH
    if (count <= ROWS_OF_A_KIND)
      kept.push(long ? { ...row, preview: cutText(preview, 0, PREVIEW_LENGTH) } : row)
    changed ||= long || count > ROWS_OF_A_KIND
  }
  return changed ? kept : rows
}

let losses = 0

/** Rises whenever the stored list may no longer be the one that was written last. */
export const listEpoch = () => areaEpoch() + losses

export function writeConversations(rows: readonly ConversationRow[]) {
  writeSoon(LIST_KEY, () => {
    if (!storage.setJson(LIST_KEY, diskConversations(rows))) losses += 1
  })
}

/** What the server has as well, be it here or parked for another account. */
export const isCopy = (key: string) =>
  /^(velmo\.park\..*:)?velmo\.(cache\.(?!owner)|signed-links|no-preview)/.test(key)

/** Beside chats and translations, in the order in which they make room for what a person wrote. */
const COPIES = [/link-cards/, /signed|preview/, /feed$/, /^velmo.park/, /cache.(?!list$)/, /list$/]

/** The answer is how many characters become free. */
export function dropCopy(): number {
  const keys = (pageKeys() ?? []).filter(isCopy)
  const key = COPIES.flatMap(kind => keys.filter(each => kind.test(each)))[0]
  if (!key) return 0
  const chars = storedChars(key)
  storage.remove(key)
  losses += 1
  return chars || 1
}

export function forgetLists() {
  losses += 1
  for (const key of [LIST_KEY, FEED_KEY]) storage.remove(key)
}
