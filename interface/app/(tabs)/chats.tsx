import { AboutView, PersonView } from '@/features/people/entry'
import { PlaybackBar } from '@/features/playback/entry'
import { SecretRows } from '@/features/secret/entry'
import { ChatsTab } from '@/ui/chat-list/ChatsTab'

export default () => (
  <ChatsTab PlaybackBar={PlaybackBar} SecretRows={SecretRows} AboutView={AboutView} PersonView={PersonView} />
)
