import type { ComponentType } from 'react'
import type { ChannelCard } from '@/lib/messenger/areas/channels'
import type { MessageView } from '@/lib/messenger/records/message'

type Closes = { onClose: () => void }

export type PreviewProps = Partial<Closes> & {
  handle: string
  /** Whoever has it already hands it in, and nothing is looked up. */
  card?: ChannelCard
  /** In a pane beside a list. */
  embedded?: boolean
  /** The person follows the channel now, or has done so before, and wants to read it. */
  onSubscribed: (conversationId: string) => void
}

/**
 * What other features show in the chats tab; the route file hands them in. Where one is missing nothing is drawn, and
 * what would open in the pane opens as a screen.
 */
export type ChatsSlots = {
  /** The secret chats, above all others. */
  SecretRows?: ComponentType
  /** At the start of the top bar, and what it opens under the bar. */
  StoriesStack?: ComponentType
  StoriesDrawer?: ComponentType
  /** What plays now; hidden while a chat is open beside the list, which shows it itself. */
  PlaybackBar?: ComponentType<{ onOpenTrack: (conversationId: string, topic?: string) => void }>
  ChannelPreview?: ComponentType<PreviewProps>
  CommentsView?: ComponentType<
    Closes & { id: string; post: MessageView; conversationId: string; embedded: true }
  >
  AboutView?: ComponentType<Closes & { paneId: string }>
  PersonView?: ComponentType<Closes & { paneId: string }>
  FileView?: ComponentType<Closes & { paneKey: string }>
}
