import type { FeedPost } from '@/lib/messenger/areas/channels'
import { isPlain } from '@/lib/messenger/untrusted'
import { storage } from '@/lib/storage/storage'
import { asList, FEED_KEY } from './lists'
import { writeNext, writeSoon } from './write-queue'

const POSTS = 20

/** A feed on the screen may have them until it is asked for anew. */
const deleted = new Set<string>()

/** The posts that this feed was last seen with, or null: only the last one is kept. */
export function readFeed(feed: string): FeedPost[] | null {
  const stored = storage.getJson<unknown>(FEED_KEY, null)
  return isPlain(stored) && stored.feed === feed ? asList(stored.posts) : null
}

function store(feed: unknown, posts: readonly FeedPost[]) {
  const left = posts.filter(({ id }) => !deleted.has(id))
  storage.setJson(FEED_KEY, { feed, posts: left.slice(0, POSTS) })
}

export const writeFeed = (feed: string, posts: readonly FeedPost[]) =>
  writeSoon(FEED_KEY, () => store(feed, posts))

export function dropPosts(messageIds: readonly string[]) {
  for (const id of messageIds) deleted.add(id)
  writeNext(() => {
    const text = storage.get(FEED_KEY)
    if (!messageIds.some(id => text?.includes(id))) return
    const stored = storage.getJson<unknown>(FEED_KEY, null)
    if (isPlain(stored)) store(stored.feed, asList(stored.posts) ?? [])
  })
}
