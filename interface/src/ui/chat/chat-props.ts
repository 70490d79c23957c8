import type { MessageView } from '@/lib/messenger/records/message'

/** The place in a conversation that a chat shows. */
export type ChatPlace = {
  /** A forum's topic; "general" for the general one. */
  topic?: string
  /** The message to open around. */
  focus?: string
}

export type ChatViewProps = ChatPlace & {
  id: string
  /** The post whose comments open at once. */
  openComments?: string
  /** What was handed to this chat from outside. */
  share?: string
  /** In a pane beside the list and not as a screen. Only then the callbacks count. */
  embedded?: boolean
  /** Something lies over the pane: the chat leaves keys and dropped files alone. */
  covered?: boolean
  /** Without these two the chat opens screens of its own. */
  onOpenComments?: (post: MessageView) => void
  onOpenIdentity?: (identity: { kind: 'person' | 'about'; id: string }) => void
  /** The person went to another place in it. */
  onMoved?: (place: ChatPlace) => void
  onOpenTrack?: (conversationId: string, topic?: string) => void
  onClose?: () => void
}
