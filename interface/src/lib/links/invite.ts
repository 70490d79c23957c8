import { config } from '@/lib/config'

/** The link that opens a chat with a person. */
export const inviteLink = (velmoId: string) => `https://${config.webHost}/u/${velmoId}`
