import { askOnReturn } from '@/lib/ask-on-return'
import type { FeedOption } from '@/lib/feed/tabs'
import type { ChannelCard, FeedPost } from '@/lib/messenger/areas/channels'
import { readFeed } from '@/lib/messenger/cache/feed'
import { createFollowed } from '@/providers/messenger/followed'

/** What the feed shows: the posts of one language or of all, or of the channels that one follows. */
export type FeedTab = FeedOption | 'following'

/** Names a feed in a reader's language. */
export const feedKey = (tab: FeedTab, reader: string) => `${tab} ${reader}`

const ABSENCE_MS = 60_000

export const feeds = createFollowed<readonly FeedPost[]>({
  ask(api, key) {
    const [tab, reader] = key.split(' ') as [FeedTab, string]
    return api.browseFeed(reader, tab === 'following' ? 'all' : tab)
  },
  begin: readFeed,
  /** Not by the clock: new posts move what one reads. */
  listen: (_api, _key, changed) => [askOnReturn(changed, ABSENCE_MS)],
  rests: true,
  sure: true,
})

export const hiddenChannels = createFollowed<readonly ChannelCard[]>({
  ask: api => api.hiddenFeedChannels(),
})
