import type { MessageView } from '@/lib/messenger/records/message'

/** The place in a conversation that a chat shows. */
export type ChatPlace = {
  /** A forum's topic; "general" for the general one. */
  topic?: string
  /** The message to open around. */
  focus?: string
}

/** What a chat in a pane leaves to the pane. Without the first two it opens screens of its own. */
export type PaneWays = {
  onOpenComments?: (post: MessageView) => void
  onOpenIdentity?: (identity: { kind: 'person' | 'about'; id: string }) => void
  onOpenTrack?: (conversationId: string, topic?: string) => void
  onClose?: () => void
}

export type ChatViewProps = ChatPlace &
  PaneWays & {
    id: string
    /** The post whose comments open at once. */
    openComments?: string
    /** What was handed to this chat from outside. */
    share?: string
    /** In a pane beside the list and not as a screen. Only then the callbacks count. */
    embedded?: boolean
    /** Something lies over the pane: the chat leaves keys and dropped files alone. */
    covered?: boolean
    /** The person went to another place in it. */
    onMoved?: (place: ChatPlace) => void
  }
