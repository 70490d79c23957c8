import type { Attachment } from '@/lib/messenger/records/message'
import type { PhotoToSend } from '@/lib/messenger/records/outgoing'

export type SuggestedPost = {
  id: string
  conversationId: string
  authorId: string | null
  authorName?: string
  authorHandle?: string
  authorColor?: string
  /** Only from the backend. */
  authorAvatarUrl?: string
  body: string
  photos: Attachment[]
  status: 'pending'
  createdAt: string
  mine: boolean
}

export type ScheduledPost = {
  id: string
  conversationId: string
  body: string
  photos: Attachment[]
  publishAt: string
  /** The reader who is named as the author. */
  creditHandle?: string
  fromSuggestion: boolean
}

/** How many wait. */
export type ChannelQueues = { suggestions: number; scheduled: number }

export interface PostQueueApi {
  setChannelSuggestions: (conversationId: string, on: boolean) => Promise<void>
  /** `onUploaded` gets the number of photos that have arrived so far, here and below. */
  suggestPost: (
    conversationId: string,
    body: string,
    photos: PhotoToSend[],
    onUploaded?: (count: number) => void,
  ) => Promise<void>
  /** Oldest first. */
  listSuggestions: (conversationId: string) => Promise<SuggestedPost[]>
  /** The author is named unless `credit` is false; "schedule" needs `publishAt`. */
  decideSuggestion: (
    suggestionId: string,
    action: 'publish' | 'schedule' | 'decline',
    options?: { credit?: boolean; publishAt?: string | null; body?: string | null },
  ) => Promise<void>
  schedulePost: (
    conversationId: string,
    body: string,
    photos: PhotoToSend[],
    publishAt: string,
    onUploaded?: (count: number) => void,
  ) => Promise<void>
  /** Earliest first. */
  listScheduled: (conversationId: string) => Promise<ScheduledPost[]>
  /** "move" needs `publishAt`. */
  manageScheduled: (
    postId: string,
    action: 'move' | 'now' | 'cancel',
    publishAt?: string | null,
  ) => Promise<void>
  /** Never fails. */
  channelQueues: (conversationId: string) => Promise<ChannelQueues>
}
