/** Whether there is a feed of channels, with its tab. */
export const showBrowse: boolean = true

/** The common public chat, which people without chats are asked to join. */
export const COMMON_CHAT_HANDLE = 'velmochat'
