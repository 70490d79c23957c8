import { ChannelPreview } from '@/features/feed/entry'
import { PlaybackBar } from '@/features/playback/entry'
import { ChatsTab } from '@/ui/chat-list/ChatsTab'

export default () => <ChatsTab PlaybackBar={PlaybackBar} ChannelPreview={ChannelPreview} />
