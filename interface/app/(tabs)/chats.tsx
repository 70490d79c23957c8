import { PreviewMessages } from '@/features/chat-preview/entry'
import { PlaybackBar } from '@/features/playback/entry'
import { ChatsTab } from '@/ui/chat-list/ChatsTab'

export default () => <ChatsTab PlaybackBar={PlaybackBar} PreviewMessages={PreviewMessages} />
