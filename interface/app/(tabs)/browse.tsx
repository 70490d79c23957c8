import { ChannelPreview, FeedTab } from '@/features/feed/entry'
import { PlaybackBar } from '@/features/playback/entry'

export default () => <FeedTab PlaybackBar={PlaybackBar} ChannelPreview={ChannelPreview} />
