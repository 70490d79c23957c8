import { config } from '@/lib/config'
import type { Invite } from '@/lib/messenger/areas/invites'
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

/**
 * The address of a private group opens it to nobody, and where one is let in, those who come by it are sent to a member:
 * there the standing invite leads in, which only some may pass on.
 */
export function linkToGive(
  conversation: Linked | null,
  standing: Pick<Invite, 'token' | 'needsApproval'> | null,
): string {
  if (conversation?.kind !== 'group') return conversationLink(conversation, standing?.token)
  const isPrivate = conversation.isPublic === false
  if (standing && (isPrivate || standing.needsApproval)) return inviteUrl(standing.token)
  return isPrivate ? '' : conversationLink(conversation)
}
