import type { FeedPost } from '@/lib/messenger/areas/channels'
import { TAB_PAD, TABS_INSET } from '@/ui/chat-list/metrics'

/** The ways to draw a feed, by number. */
export const BROWSE_VARIANTS = [1, 2, 3, 4, 5, 6] as const

/** Where the text of the first tab begins: content lines up with it. */
export const BROWSE_INSET = TABS_INSET + TAB_PAD

/** The most posts that a channel shows on its shelf. */
export const SHELF_POSTS = 6

export type FeedChannel = Pick<
  FeedPost,
  'conversationId' | 'handle' | 'title' | 'avatarUrl' | 'subscribers' | 'joined'
> & { posts: FeedPost[] }

/** The feed by channels, each as its first post describes it. */
export function channelsOf(posts: readonly FeedPost[]): FeedChannel[] {
  const channels = new Map<string, FeedChannel>()
  for (const post of posts) {
    const { conversationId, handle, title, avatarUrl, subscribers, joined } = post
    const known = channels.get(conversationId)
    if (!known)
      channels.set(conversationId, {
        conversationId,
        handle,
        title,
        avatarUrl,
        subscribers,
        joined,
        posts: [post],
      })
    else if (known.posts.length < SHELF_POSTS) known.posts.push(post)
  }
  return [...channels.values()]
}

const CARD = 236
const CARD_STEP = CARD + 8
const SHELF_INSET = 16

/** Which cards of a shelf are at least half in view. */
export const seenCards = (posts: readonly FeedPost[], width: number, scrolled: number) =>
  posts.filter((_, index) => {
    const start = SHELF_INSET + index * CARD_STEP - scrolled
    return Math.min(start + CARD, width) - Math.max(start, 0) >= CARD / 2
  })
