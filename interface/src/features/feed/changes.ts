/*
 * Makes functions that take a list of posts and return a new list with one thing changed, leaving
 * the given list and its posts untouched. Most go through `change`, which copies the posts that
 * pass a test and merges in the new fields; `without` drops a channel's posts instead.
 */
import type { FeedPost } from '@/lib/messenger/areas/channels'
import type { ChatLikes } from './chat-likes'

type Posts = readonly FeedPost[]

// What changes posts. All others stay the same objects.

const change =
  (isMeant: (post: FeedPost) => boolean, next: (post: FeedPost) => Partial<FeedPost>) => (posts: Posts) =>
    posts.map(post => (isMeant(post) ? { ...post, ...next(post) } : post))

/** Once or twice, it comes to the same. So do the next two. */
export const withLike = (id: string, liked: boolean) =>
  change(
    post => post.id === id && Boolean(post.liked) !== liked,
    ({ likes = 0 }) => ({ liked, likes: Math.max(0, likes + (liked ? 1 : -1)) }),
  )

const HEART = '❤️'

/**
 * Every emoji adds to `likes`, but only one's own heart sets `liked`. Two hearts of others and
 * one's own thumb give 3 likes and `liked` false.
 */
export function withReactions(news: ChatLikes) {
  const known = new Map(
    news.map(({ id, reactions }) => [
      id,
      {
        likes: reactions.reduce((sum, { count }) => sum + count, 0),
        liked: reactions.some(({ emoji, mine }) => mine && emoji === HEART),
      },
    ]),
  )
  return change(
    post => {
      const now = known.get(post.id)
      return now !== undefined && (now.likes !== post.likes || now.liked !== post.liked)
    },
    ({ id }) => known.get(id)!,
  )
}

export const withJoined = (conversationId: string) =>
  change(
    post => post.conversationId === conversationId && !post.joined,
    ({ subscribers }) => ({ joined: true, subscribers: subscribers + 1 }),
  )

export function withViews(counts: readonly { id: string; views: number }[]) {
  const known = new Map(counts.map(({ id, views }) => [id, views]))
  // A post that is not in the counts is compared with its own number, and so stays as it is.
  return change(
    ({ id, views }) => (known.get(id) ?? views) !== views,
    ({ id }) => ({ views: known.get(id)! }),
  )
}

/**
 * This one adds up: 3 reposts and `more` of 1 give 4, and a second call gives 5. Apply it once for
 * each repost.
 */
export const withReposts = (id: string, more: number) =>
  change(
    post => post.id === id,
    ({ reposts = 0 }) => ({ reposts: reposts + more }),
  )

export const without = (conversationId: string) => (posts: Posts) =>
  posts.filter(post => post.conversationId !== conversationId)
