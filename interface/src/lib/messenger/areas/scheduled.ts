import type { Attachment } from '@/lib/messenger/records/message'
import type { PhotoToSend } from '@/lib/messenger/records/outgoing'

export type MessageToSchedule = {
  body: string
  photos?: PhotoToSend[]
  sendAt: string
  replyToId?: string | null
  quote?: string | null
  topicId?: string | null
}

export type ScheduledMessage = {
  id: string
  conversationId: string
  body: string
  photos: Attachment[]
  sendAt: string
  replyToId: string | null
  replyQuote: string | null
  topicId: string | null
  status: 'pending' | 'failed'
  /** A word such as "no_right". */
  error: string | null
}

/** `count` includes the failed ones; `next` is when the earliest goes out. */
export type ScheduledSummary = { count: number; failed: number; next: string | null }

export interface ScheduledApi {
  scheduleMessage: (
    conversationId: string,
    message: MessageToSchedule,
    onUploaded?: (count: number) => void,
  ) => Promise<void>
  /** Mine, earliest first. Null: the server doesn't know scheduled messages. */
  listScheduledMessages: (conversationId: string) => Promise<ScheduledMessage[] | null>
  /** "move" needs `sendAt`. */
  manageScheduledMessage: (
    id: string,
    action: 'move' | 'now' | 'cancel',
    sendAt?: string | null,
  ) => Promise<void>
  scheduledSummary: (conversationId: string) => Promise<ScheduledSummary | null>
}
