import type { MessageView } from '@/lib/messenger/records/message'
import { createStore } from '@/lib/store'

export type ChatLikes = readonly Required<Pick<MessageView, 'id' | 'reactions'>>[]

/** The posts whose reactions changed last in an open channel. */
export const chatLikes = createStore<ChatLikes>([])
