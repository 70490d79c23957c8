import type { AdminRight, ConversationKind } from './records/conversation'
import { ADMIN_RIGHTS, allows, type Holder, type Mine, may, mayAppoint, rightsOf } from './rights'

// What only the screens for admins ask: the start has no need of it.

const GROUP_RIGHTS: readonly AdminRight[] = ['delete', 'members', 'invite', 'pin', 'info', 'admins']
const CHANNEL_RIGHTS = ADMIN_RIGHTS.filter(right => right !== 'pin')

/** What an admin can be allowed there, in the order to show. */
export const rightsFor = (kind: ConversationKind) => (kind === 'group' ? GROUP_RIGHTS : CHANNEL_RIGHTS)

/** In a channel a bot gets the right to post, which nobody gives who lacks it. */
export const mayAddBot = (member: Holder, kind: ConversationKind | undefined) =>
  kind === 'group'
    ? mayAppoint(member) || (member.role === 'admin' && allows(member.rights, 'members'))
    : mayAppoint(member) && allows(member.rights, 'post')

/** Whether it is public or private. What a channel is, only its owner changes. */
export const mayChangeType = (conversation: Mine) =>
  conversation?.kind === 'channel' ? conversation.myRole === 'owner' : may(conversation, 'info')

export function rightsCount(member: Holder, kind: ConversationKind): number {
  const held = rightsOf(member)
  return rightsFor(kind).filter(right => held.includes(right)).length
}

export const hasEveryRight = (member: Holder, kind: ConversationKind) =>
  rightsCount(member, kind) === rightsFor(kind).length
