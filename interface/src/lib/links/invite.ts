import { config } from '@/lib/config'
import { isClosedChannel } from '@/lib/messenger/closed-channel'
import type { ConversationView } from '@/lib/messenger/records/conversation'

/** The link that opens a chat with a person. */
export const inviteLink = (velmoId: string) => `https://${config.webHost}/u/${velmoId}`

/** The link that opens a channel at one of its posts. */
export const postLink = (handle: string, messageId: string) =>
  `https://${config.webHost}/c/${handle}/${messageId}`

/** Everybody's stars, for whoever opens it in a browser. */
export const skyLink = `https://${config.webHost}/stars/`

export const starLink = (velmoId: string) => `${skyLink}@${encodeURIComponent(velmoId)}`

export const TOKEN_RULE = /^[\w-]{20,40}$/

/** The link by which one joins a group or a channel. */
export const inviteUrl = (token: string) => `https://${config.webHost}/j/${token}`

/** As people read it. */
export const shortLink = (link: string) => link.replace(/^https?:\/\//, '')

type Linked = Pick<ConversationView, 'kind' | 'isPublic' | 'handle'>

/** What leads others to a group or a channel: its address, or the invite of a private channel. Empty without one. */
export function conversationLink(conversation: Linked | null, token?: string): string {
  if (!conversation) return ''
  if (isClosedChannel(conversation)) return token ? inviteUrl(token) : ''
  return conversation.handle ? `https://${config.webHost}/c/${conversation.handle}` : ''
}
