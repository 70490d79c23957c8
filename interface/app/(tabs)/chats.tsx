import { AboutView, PersonView } from '@/features/people/entry'
import { PlaybackBar } from '@/features/playback/entry'
import { ChatsTab } from '@/ui/chat-list/ChatsTab'

export default () => <ChatsTab PlaybackBar={PlaybackBar} AboutView={AboutView} PersonView={PersonView} />
