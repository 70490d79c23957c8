export type PinnedMessage = {
  id: string
  body: string
  type: string
  createdAt: string
  canUnpin: boolean
}

export interface PinsApi {
  pinnedMessage: (conversationId: string, topicId?: string | null) => Promise<PinnedMessage | null>
  pinMessage: (messageId: string) => Promise<void>
  unpinMessage: (conversationId: string, topicId?: string | null) => Promise<void>
  /** Any call is a reason to read the pinned message again. */
  watchPinned: (
    conversationId: string,
    listener: (messageId: string | null) => void,
    topicId?: string | null,
  ) => () => void
}
