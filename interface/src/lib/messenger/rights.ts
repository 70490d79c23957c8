import { isGonePeer } from './chat-title'
import type { AdminRight, ConversationRow, ConversationView, MemberRole } from './records/conversation'

export const ADMIN_RIGHTS: readonly AdminRight[] = [
  'post',
  'edit',
  'delete',
  'invite',
  'members',
  'info',
  'pin',
  'admins',
]

/** An admin without a list has every right. */
type Rights = readonly AdminRight[] | null | undefined

export type Holder = { role: MemberRole; rights?: Rights }

export const allows = (rights: Rights, right: AdminRight) => !rights || rights.includes(right)

export const allowsExplicitly = (rights: Rights, right: AdminRight) => !!rights?.includes(right)

export type Mine = Pick<ConversationView, 'kind' | 'myRole' | 'myRights'> | null | undefined

/** Whether I may do it in this conversation. */
export function may(conversation: Mine, right: AdminRight): boolean {
  if (conversation?.myRole === 'owner') return true
  return conversation?.myRole === 'admin' && allows(conversation.myRights, right)
}

/** Whether this admin may have others: that right must be named. */
export const mayAppoint = ({ role, rights }: Holder) =>
  role === 'owner' || (role === 'admin' && allowsExplicitly(rights, 'admins'))

/** A public channel shows its posts to those who follow it. */
export const mustSubscribe = (conversation: ConversationView | null) =>
  conversation?.kind === 'channel' && !conversation.myRole && Boolean(conversation.handle)

/** The first topic turns topics on, which changes the group for all. */
export const mayCreateTopic = (conversation: ConversationView | null) =>
  conversation?.kind === 'group' &&
  (conversation.topicsOn ? conversation.canPost !== false : may(conversation, 'info'))

/** Nobody can write there, or not I. */
export const isReadOnly = (chat: ConversationRow | ConversationView) =>
  isGonePeer(chat) || (chat.kind !== 'dm' && chat.canPost === false)

/** The list says of a group only that one may not write there. */
export const isFrozen = (chat: ConversationView | null) =>
  chat?.frozen === true || (chat?.kind === 'group' && chat.canPost === false)

/** In a group it takes an admin. */
export const mayImport = ({ kind, myRole }: Pick<ConversationView, 'kind' | 'myRole'>) =>
  kind !== 'group' || myRole !== 'member'

/** A closed topic is written in by admins alone. */
export const isClosedFor = (conversation: Mine, topic?: { closed: boolean }) =>
  Boolean(topic?.closed) && conversation?.myRole !== 'owner' && conversation?.myRole !== 'admin'

export function mayPin(conversation: Mine): boolean {
  if (!conversation) return false
  if (conversation.kind === 'dm') return true
  return may(conversation, conversation.kind === 'group' ? 'pin' : 'edit')
}

export function rightsOf({ role, rights }: Holder): readonly AdminRight[] {
  if (role === 'member') return []
  if (role === 'owner' || !rights) return ADMIN_RIGHTS
  return rights.filter(right => ADMIN_RIGHTS.includes(right))
}
