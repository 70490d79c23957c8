import { config } from '@/lib/config'

/** The link that opens a chat with a person. */
export const inviteLink = (velmoId: string) => `https://${config.webHost}/u/${velmoId}`

/** The link that opens a channel at one of its posts. */
export const postLink = (handle: string, messageId: string) =>
  `https://${config.webHost}/c/${handle}/${messageId}`
