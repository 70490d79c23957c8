import { config } from '@/lib/config'

/** The link that opens a chat with a person. */
export const inviteLink = (velmoId: string) => `https://${config.webHost}/u/${velmoId}`

/** The link that opens a channel at one of its posts. */
export const postLink = (handle: string, messageId: string) =>
  `https://${config.webHost}/c/${handle}/${messageId}`

export const TOKEN_RULE = /^[\w-]{20,40}$/

/** The link by which one joins a group or a channel. */
export const inviteUrl = (token: string) => `https://${config.webHost}/j/${token}`
