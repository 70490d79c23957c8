import type { Attachment, MessageView, ReplyMarkup } from '@/lib/messenger/records/message'
import type { ChatRange } from './folders'

/** `after` wins over `before`, and `before` over `around`. */
export type HistoryQuery = {
  /** Id of a message: the page around it. */
  around?: string | null
  /** Only what was created strictly before this time. */
  before?: string | null
  /** Only what was created strictly after this time. */
  after?: string | null
  /** Absent: all messages; null: those outside any topic. */
  topic?: string | null
  /** A background read, not tried again. */
  quiet?: boolean
}

/** An edit or a deletion that was missed. */
export type MessageChange = { id: string; body: string; editedAt: string | null; deleted: boolean }

/** The last page of a search in a chat is shorter; one that ends among messages of one time has all of these. */
export const SEARCH_IN_CHAT_PAGE = 50

export type MessagePosition = { id: string; createdAt: string }

/** A change of a shown message. What is absent stays as it was. */
export type MessagePatch = MessageChange & {
  commentsCount?: number
  commentsOff?: boolean
  expiresAt?: string | null
  effect?: string | null
  /** Null: the keyboard is gone. */
  replyMarkup?: ReplyMarkup | null
  attachments?: Attachment[]
  /** Of those some could not be reached. */
  mediaMissing?: boolean
}

export type ReactionEvent = {
  messageId: string
  emoji: string
  sticker: string | null
  userId: string
  added: boolean
}

/** A message found by the search over all chats. */
export type MessageHit = {
  id: string
  conversationId: string
  conversationTitle: string
  initials: string
  color: string
  /** Only from the backend, as `kind`. */
  avatarUrl?: string
  kind?: string
  body: string
  createdAt: string
  mine: boolean
  /** First name; none for one's own. */
  authorName?: string
}

/** The demo fills the address, the site's name and the player alone. */
export type LinkPreview = {
  url: string
  title?: string
  description?: string
  imageUrl?: string
  siteName?: string
  /** Address of a player; check it before use. */
  embedUrl?: string
}

export interface MessagesApi {
  /** What was edited or deleted after `since`, of the messages created at `oldest` or later. */
  listChanges: (conversationId: string, since: string, oldest: string) => Promise<MessageChange[]>
  /** The first message at that time or later. */
  firstMessageFrom: (
    conversationId: string,
    time: string,
    topicId?: string | null,
  ) => Promise<MessagePosition | null>
  messagesByIds: (conversationId: string, ids: string[]) => Promise<MessageView[]>
  /**
   * Oldest first. Without a query the newest 60, otherwise up to 100, or 150 on either side of `around`. A page
   * never ends between messages of the same time, so it may be longer.
   */
  listMessages: (conversationId: string, query?: HistoryQuery) => Promise<MessageView[]>
  /**
   * `onPeerRead` gets the time up to which somebody else has read. `onResync`: something may have been missed, read
   * again; "imported": between and before the known messages stand new ones. `onJoined`: from now on changes arrive,
   * and when it is `late`, some may have come before. Without it, `onResync` tells that.
   */
  watchMessages: (
    conversationId: string,
    onInsert: (message: MessageView) => void,
    onUpdate?: (patch: MessagePatch) => void,
    onReaction?: (event: ReactionEvent) => void,
    onPeerRead?: (readAt: string) => void,
    onResync?: (why?: 'imported') => void,
    onJoined?: (late: boolean) => void,
  ) => () => void
  toggleReaction: (messageId: string, emoji: string, on: boolean, stickerId?: string | null) => Promise<void>
  /** A send repeated under the same `clientId` stores the message once. Aborted, it isn't repeated by itself. */
  sendMessage: (
    conversationId: string,
    body: string,
    replyToId?: string | null,
    topicId?: string | null,
    quote?: string | null,
    effect?: string | null,
    clientId?: string | null,
    stickers?: string[],
    signal?: AbortSignal,
  ) => Promise<MessageView>
  sendSticker: (
    conversationId: string,
    stickerId: string,
    replyToId?: string | null,
    topicId?: string | null,
    clientId?: string | null,
  ) => Promise<MessageView>
  editMessage: (messageId: string, body: string) => Promise<void>
  /** For everybody. */
  deleteMessage: (messageId: string) => Promise<void>
  /** For myself only. */
  hideMessages: (messageIds: string[]) => Promise<void>
  /** Answers at once. */
  canHideMessages: () => boolean
  /**
   * Newest first, up to 50, and never ending between messages of the same time. The next page starts `before` the
   * last one's time.
   */
  searchInChat: (
    conversationId: string,
    query: string,
    options?: { topic?: string | null; before?: string },
  ) => Promise<MessagePosition[]>
  /** Over all chats, or those of a range, newest first; nothing for fewer than two characters. */
  searchMessages: (query: string, range?: ChatRange) => Promise<MessageHit[]>
  /** The same media with a fresh address, or null when it can't be had. */
  viewOnceMedia: (messageId: string, attachment: Attachment) => Promise<Attachment | null>
  linkPreview: (link: string) => Promise<LinkPreview | null>
}
