import { lazyScreen } from '@/ui/kit/lazy-view'

// Posts of public channels: the feed, and a look into a channel before one follows it. What is asked and changed lies
// in `feeds`, what changes posts in `changes`; a block (`ThreadPost`) is drawn again only when its post has changed.

export const FeedTab = lazyScreen(async () => (await import('./FeedTab')).FeedTab)
export const ChannelPreview = lazyScreen(async () => (await import('./ChannelPreview')).ChannelPreview)
