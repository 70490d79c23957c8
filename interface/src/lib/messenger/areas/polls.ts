import type { MessageView, Poll } from '@/lib/messenger/records/message'

export type PollDraft = {
  question: string
  options: string[]
  anonymous: boolean
  multiple: boolean
  /** Makes it a quiz. */
  correct: number | null
}

export type PollVoter = {
  userId: string
  name: string
  avatarColor: string
  /** Only from the backend. */
  avatarUrl?: string
  choices: number[]
}

/** `mine` and `correct` come only after my own vote, perhaps on another device. */
export type PollUpdate = Pick<Poll, 'id' | 'counts' | 'voters' | 'closed'> &
  Partial<Pick<Poll, 'mine' | 'correct'>>

export interface PollsApi {
  createPoll: (
    conversationId: string,
    draft: PollDraft,
    replyToId?: string | null,
    topicId?: string | null,
  ) => Promise<MessageView>
  /** By message id, for those that have one. */
  pollStates: (messageIds: string[]) => Promise<Map<string, Poll>>
  votePoll: (messageId: string, choices: number[]) => Promise<Poll>
  retractPollVote: (messageId: string) => Promise<Poll>
  closePoll: (messageId: string) => Promise<Poll>
  /** Nobody in an anonymous poll. */
  pollVoters: (messageId: string) => Promise<PollVoter[]>
  /** `onMissed`: there may be votes that nobody told of. */
  watchPolls: (
    conversationId: string,
    listener: (update: PollUpdate) => void,
    onMissed?: () => void,
  ) => () => void
}
