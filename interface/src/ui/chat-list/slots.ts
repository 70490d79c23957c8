import type { ComponentType } from 'react'
import type { MessengerApi } from '@/lib/messenger/api'
import type { ChannelCard } from '@/lib/messenger/areas/channels'
import type { MessageView } from '@/lib/messenger/records/message'
import type { PreviewMessagesProps } from './ChatPreview'

type Closes = { onClose: () => void }
/** With neither it is a screen, which takes its id from the address. */
type Profile = Partial<Closes & { paneId: string }>

export type PreviewProps = Partial<Closes> & {
  handle: string
  /** Whoever has it already hands it in, and nothing is looked up. */
  card?: ChannelCard
  /** In a pane beside a list. */
  embedded?: boolean
  /** The person follows the channel now, or has done so before, and wants to read it. */
  onSubscribed: (conversationId: string) => void
}

export type CommentsProps = Partial<Closes> & {
  /** The post's message. */
  id: string
  post?: MessageView
  /** The channel. Without it nobody moderates there. */
  conversationId?: string
  /** In a pane beside a list. */
  embedded?: boolean
}

/**
 * What other features show in a tab with a chat beside its list; the route file hands them in. Where one is missing
 * nothing is drawn, and what would open in the pane opens as a screen.
 */
export type PaneSlots = {
  /** What plays now; hidden while a chat is open beside the list, which shows it itself. */
  PlaybackBar?: ComponentType<{ onOpenTrack: (conversationId: string, topic?: string) => void }>
  ChannelPreview?: ComponentType<PreviewProps>
  CommentsView?: ComponentType<CommentsProps>
  AboutView?: ComponentType<Profile>
  PersonView?: ComponentType<Profile>
  FileView?: ComponentType<Partial<Closes & { paneKey: string }>>
}

/** And in the list of chats itself. */
export type ChatsSlots = PaneSlots & {
  /** The last messages of a chat that is looked into. */
  PreviewMessages: ComponentType<PreviewMessagesProps> & { warm: () => void }
  /** The secret chats, above all others. */
  SecretRows?: ComponentType
  /** At the start of the top bar, and what it opens under the bar. */
  StoriesStack?: ComponentType
  StoriesDrawer?: ComponentType
  /** What else is read anew when the list is pulled down. */
  onPulled?: (api: MessengerApi) => Promise<unknown>
}
