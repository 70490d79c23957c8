/** "voice" and "video": recording one. */
export type TypingKind = 'text' | 'voice' | 'video'

export type Typist = { name: string; kind: TypingKind }

export interface TypingApi {
  /** At once, and only while this conversation's typing is watched. */
  setTyping: (conversationId: string, typing: boolean, kind?: TypingKind, topicId?: string | null) => void
  /** With a topic, null included, only those who type there count. */
  watchTyping: (
    conversationId: string,
    listener: (typists: Typist[]) => void,
    topicId?: string | null,
  ) => () => void
}
