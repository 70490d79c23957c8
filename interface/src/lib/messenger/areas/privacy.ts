export type ChatPrivacy = {
  /** How long new messages live; null: for ever. */
  autoDeleteSeconds: number | null
  /** Nothing can be forwarded, copied or saved. */
  protected: boolean
}

export interface PrivacyApi {
  chatPrivacy: (conversationId: string) => Promise<ChatPrivacy | null>
  /** Null or 0: off. */
  setAutoDelete: (conversationId: string, seconds: number | null) => Promise<void>
  setChatProtected: (conversationId: string, on: boolean) => Promise<void>
  watchChatPrivacy: (conversationId: string, listener: (privacy: ChatPrivacy) => void) => () => void
  /** Answers the time until which the media may be seen. */
  openViewOnce: (messageId: string) => Promise<string | null>
  /** Never fails, as the next one. */
  closeViewOnce: (messageId: string) => Promise<void>
  /** `viewOnce`: the picture was of such media. */
  noteScreenshot: (conversationId: string, viewOnce: boolean) => Promise<void>
}
