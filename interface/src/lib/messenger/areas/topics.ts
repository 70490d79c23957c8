export type Topic = {
  /** Null, as the title: the general topic. */
  id: string | null
  title: string | null
  closed: boolean
  createdAt: string
  lastAt: string | null
  lastBody: string | null
  lastKind?: string
  /** The last message is a round video note. */
  lastNote: boolean
  lastSender: string | null
  lastMine?: boolean
  messagesCount: number
}

export interface TopicsApi {
  listTopics: (conversationId: string) => Promise<Topic[]>
  /** Answers the new topic's id. In a closed topic only admins write. */
  createTopic: (conversationId: string, title: string, closed?: boolean) => Promise<string>
  renameTopic: (topicId: string, title: string) => Promise<void>
  setTopicClosed: (topicId: string, closed: boolean) => Promise<void>
  deleteTopic: (topicId: string) => Promise<void>
  watchTopics: (conversationId: string, listener: () => void) => () => void
  /** Turns topics on or off for a group. */
  setTopics: (conversationId: string, on: boolean) => Promise<void>
}
