import { PreviewMessages } from '@/features/chat-preview/entry'
import { AboutView, PersonView } from '@/features/people/entry'
import { PlaybackBar } from '@/features/playback/entry'
import { ChatsTab } from '@/ui/chat-list/ChatsTab'

const slots = { PlaybackBar, PreviewMessages, AboutView, PersonView }

export default () => <ChatsTab {...slots} />
