import { isGonePeer } from './chat-title'
import type {
  AdminRight,
  ConversationKind,
  ConversationRow,
  ConversationView,
  MemberRole,
} from './records/conversation'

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

const GROUP_RIGHTS: readonly AdminRight[] = ['delete', 'members', 'invite', 'pin', 'info', 'admins']
const CHANNEL_RIGHTS = ADMIN_RIGHTS.filter(right => right !== 'pin')

/** An admin without a list has every right. */
type Rights = readonly AdminRight[] | null | undefined

type Holder = { role: MemberRole; rights?: Rights }

/** What an admin can be allowed there, in the order to show. */
export const rightsFor = (kind: ConversationKind) => (kind === 'group' ? GROUP_RIGHTS : CHANNEL_RIGHTS)

export const allows = (rights: Rights, right: AdminRight) => !rights || rights.includes(right)

export const allowsExplicitly = (rights: Rights, right: AdminRight) => !!rights?.includes(right)

type Mine = Pick<ConversationView, 'kind' | 'myRole' | 'myRights'> | null | undefined

/** Whether I may do it in this conversation. */
export function may(conversation: Mine, right: AdminRight): boolean {
  if (conversation?.myRole === 'owner') return true
  return conversation?.myRole === 'admin' && allows(conversation.myRights, right)
}

/** Whether this admin may have others: that right must be named. */
export const mayAppoint = ({ role, rights }: Holder) =>
  role === 'owner' || (role === 'admin' && allowsExplicitly(rights, 'admins'))

/** In a channel a bot gets the right to post, which nobody gives who lacks it. */
export const mayAddBot = (member: Holder, kind: ConversationKind | undefined) =>
  kind === 'group'
    ? mayAppoint(member) || (member.role === 'admin' && allows(member.rights, 'members'))
    : mayAppoint(member) && allows(member.rights, 'post')

/** Whether it is public or private. What a channel is, only its owner changes. */
export const mayChangeType = (conversation: Mine) =>
  conversation?.kind === 'channel' ? conversation.myRole === 'owner' : may(conversation, 'info')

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

export function rightsCount(member: Holder, kind: ConversationKind): number {
  const held = rightsOf(member)
  return rightsFor(kind).filter(right => held.includes(right)).length
}

export const hasEveryRight = (member: Holder, kind: ConversationKind) =>
  rightsCount(member, kind) === rightsFor(kind).length
