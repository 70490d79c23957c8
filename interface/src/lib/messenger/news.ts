import { createEmitter } from '@/lib/emitter'

/** In this chat I changed something that is mine alone, perhaps on another device. Null: perhaps in any. */
export const ownNews = createEmitter<string | null>()

/** A call began or ended in one of my chats. */
export const callNews = createEmitter()

/** The server has my new name for somebody, and puts it into its answers where they have no id. */
export const nameNews = createEmitter()
