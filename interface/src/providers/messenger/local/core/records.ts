import type { ImportOrigin } from '@/lib/chat-import/records'
import type { AdminRight, ConversationKind } from '@/lib/messenger/records/conversation'
import type { Attachment, Poll, ReplyMarkup } from '@/lib/messenger/records/message'

/** Who is signed in, inside the demo's state: a sender, a member, a voter. The profile has an id of its own. */
export const ME = 'demo-user'

export type DemoPerson = {
  id: string
  velmoId: string
  displayName: string
  avatarColor: string
  avatarUrl?: string
  decoration?: string | null
  bio?: string
  nameColor?: number
  isBot?: boolean
  botOwner?: string
}

type DemoTopic = { id: string; title: string; closed: boolean; createdAt: string; createdBy: string }

export type DemoConversation = {
  id: string
  kind: ConversationKind
  /** Null for direct chats. */
  title: string | null
  description?: string
  handle?: string
  /** Absent: each operation says what it takes that for. */
  isPublic?: boolean
  adult?: boolean
  language?: string | null
  memberIds: string[]
  /** Members without an entry are plain members; without any record I own the conversation. */
  roles?: Record<string, 'owner' | 'admin'>
  updatedAt: string
  /** How far I had read when the chat was made; what I read since stands in the messages. */
  readAt: string
  pinnedAt?: string | null
  archivedAt?: string | null
  muted?: boolean
  unreadMark?: boolean
  decoration?: string | null
  avatarUrl?: string
  commentsOff?: boolean
  suggestionsOn?: boolean
  topicsOn?: boolean
  topics?: DemoTopic[]
  /** Absent: yes. */
  inFeed?: boolean
  /** Absent: approved. */
  feedStatus?: 'none' | 'pending' | 'approved' | 'rejected'
  autoDeleteSeconds?: number | null
  protected?: boolean
  protectedSince?: string
  rights?: Record<string, AdminRight[]>
  bans?: string[]
  banTerms?: Record<string, { until?: string | null; reason?: string }>
}

export type DemoPoll = Omit<Poll, 'id' | 'authorId' | 'translations'>

export type DemoMessage = {
  id: string
  conversationId: string
  senderId: string
  createdAt: string
  /** A sticker's is the sticker's id. */
  body: string
  /** Somebody else's: I have read it. Mine: the other person has. */
  read: boolean
  replyToId?: string | null
  replyQuote?: string | null
  topicId?: string | null
  effect?: string | null
  stickers?: string[]
  attachment?: Attachment
  attachments?: Attachment[]
  sticker?: boolean
  stickerEmoji?: string | null
  stickerSound?: string | null
  system?: boolean
  poll?: DemoPoll
  /** Mine alone: an emoji, or an emoji, "|" and a sticker's id. */
  reactions?: string[]
  expiresAt?: string
  viewOnce?: boolean
  viewOnceSeconds?: number
  /** Deleted messages stay in the list. */
  deleted?: boolean
  editedAt?: string | null
  forwardedFrom?: string | null
  forwardedName?: string | null
  suggestedName?: string | null
  commentsOff?: boolean
  replyMarkup?: ReplyMarkup
  viaBot?: string
  imported?: { source: ImportOrigin; author: string | null; mine: boolean; key: string; as: string | null }
}

export type DemoCall = {
  id: string
  conversationId: string
  video: boolean
  incoming: boolean
  missed: boolean
  createdAt: string
  durationSeconds: number
}

/** Changed through the message book alone, which knows where each one stands. */
export type StoredMessage = Readonly<DemoMessage>

export type DemoState = {
  people: DemoPerson[]
  blocked: string[]
  conversations: DemoConversation[]
  messages: readonly StoredMessage[]
  calls: DemoCall[]
  showAdult?: boolean
  /** Who may add me to groups. */
  inviters?: 'everyone' | 'contacts'
}
