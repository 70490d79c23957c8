import type { ConversationRow, ConversationView } from '@/lib/messenger/records/conversation'

/** What a new message tells the list before any refresh. */
export type QuickPreview = {
  conversationId: string
  mine: boolean
  authorName?: string
  body: string
  messageType: string
  createdAt: string
  endsAt?: string
}

/** Tells whether a change can alter the list, given the rows as they stand now. */
export type ChangeCheck = (rowOf: (conversationId: string) => ConversationRow | undefined) => boolean

/** What a person left on the shared sky map. */
export type StarMarkRecord = { userId: string; litAt: string | null; pioneer: number | null }

export interface ConversationsApi {
  starMarks: (userIds: string[]) => Promise<StarMarkRecord[]>
  /** Ids of the conversations with a verified badge. */
  verifiedConversations: () => Promise<string[]>
  /** In the order to show: pinned chats first, then by last message. */
  listConversations: () => Promise<ConversationRow[]>
  /** Called without arguments when anything may have changed and the whole list must be read again. */
  watchConversations: (listener: (matters?: ChangeCheck, preview?: QuickPreview) => void) => () => void
  /** Somebody joined or left, or what `getConversation` told last is no longer true: the title, my rights. */
  watchMembers: (conversationId: string, listener: () => void) => () => void
  /**
   * Null: there is no such conversation for me, or it could not be read. `strict` throws the error instead;
   * `quiet` doesn't try again.
   */
  getConversation: (
    conversationId: string,
    options?: { quiet?: boolean; strict?: boolean },
  ) => Promise<ConversationView | null>
  /** Answers the new state. */
  setMuted: (conversationId: string, muted: boolean) => Promise<boolean>
  archiveConversation: (conversationId: string, archived: boolean) => Promise<void>
  pinConversation: (conversationId: string, pinned: boolean) => Promise<void>
  markUnread: (conversationId: string) => Promise<void>
  /** How far I have read, or null. */
  myReadAt: (conversationId: string) => Promise<string | null>
  markRead: (conversationId: string) => Promise<void>
  /** Answers the id of the direct chat, which is made when there is none. */
  openDm: (userId: string) => Promise<string>
  /** Answers the id of one's own chat. */
  savedChat: () => Promise<string>
  /** Tells the server which chat is on this screen. Never fails. */
  chatOpen: (conversationId: string) => Promise<void>
  chatClosed: (conversationId: string) => Promise<void>
  /** `skipped`: people who could not be added. */
  createGroup: (title: string, memberIds: string[]) => Promise<{ id: string; skipped: string[] }>
  /** Takes the chat out of my list; its messages stay. */
  hideConversation: (conversationId: string) => Promise<void>
  deleteConversation: (conversationId: string) => Promise<void>
}
