import { areaEpoch } from '@/lib/messenger/account-scope'
import type { FeedPost } from '@/lib/messenger/areas/channels'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import { isPlain } from '@/lib/messenger/untrusted'
import { storage } from '@/lib/storage/storage'
import { cutText } from '@/lib/text/cut'
import { writeSoon } from './write-queue'

export const LIST_KEY = 'velmo.cache.list'
export const FEED_KEY = 'velmo.cache.feed'

const ROWS_OF_A_KIND = 100
const PREVIEW_LENGTH = 300
const FEED_LENGTH = 20

function readList<T>(key: string): T[] | null {
  const stored = storage.getJson<unknown>(key, null)
  const whole = Array.isArray(stored) && stored.length > 0 && stored.every(isPlain)
  return whole ? (stored as T[]) : null
}

/** The chats as they were last seen, or null. */
export const readConversations = () => readList<ConversationRow>(LIST_KEY)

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

let failures = 0

/** Rises whenever the stored list may no longer be the one that was written last. */
export const listEpoch = () => areaEpoch() + failures

export function writeConversations(rows: readonly ConversationRow[]) {
  writeSoon(LIST_KEY, () => {
    if (!storage.setJson(LIST_KEY, diskConversations(rows))) failures += 1
  })
}

export const readFeed = () => readList<FeedPost>(FEED_KEY)

export const writeFeed = (posts: FeedPost[]) =>
  writeSoon(FEED_KEY, () => void storage.setJson(FEED_KEY, posts.slice(0, FEED_LENGTH)))
