import type { ComponentType } from 'react'
import type { MessageView } from '@/lib/messenger/records/message'
import type { PreviewMessagesProps } from './ChatPreview'

type Closes = { onClose: () => void }
/** With neither it is a screen, which takes its id from the address. */
type Profile = Partial<Closes & { paneId: string }>

/**
 * What other features show in the chats tab; the route file hands them in. Where one is missing nothing is drawn, and
 * what would open in the pane opens as a screen.
 */
export type ChatsSlots = {
  /** The last messages of a chat that is looked into. */
  PreviewMessages: ComponentType<PreviewMessagesProps> & { warm: () => void }
  /** The secret chats, above all others. */
  SecretRows?: ComponentType
  /** At the start of the top bar, and what it opens under the bar. */
  StoriesStack?: ComponentType
  StoriesDrawer?: ComponentType
  /** What plays now; hidden while a chat is open beside the list, which shows it itself. */
  PlaybackBar?: ComponentType<{ onOpenTrack: (conversationId: string, topic?: string) => void }>
  ChannelPreview?: ComponentType<
    Closes & { handle: string; embedded: true; onSubscribed: (conversationId: string) => void }
  >
  CommentsView?: ComponentType<
    Closes & { id: string; post: MessageView; conversationId: string; embedded: true }
  >
  AboutView?: ComponentType<Profile>
  PersonView?: ComponentType<Profile>
  FileView?: ComponentType<Closes & { paneKey: string }>
}
