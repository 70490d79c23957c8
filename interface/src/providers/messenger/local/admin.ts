import type { AdminApi, Member } from '@/lib/messenger/areas/admin'
import { ME } from './core/records'
import { lastSeenOf } from './core/seed'
import { type DemoServices, isoOf } from './core/services'
import { withPicture } from './people'

const RANKS = ['owner', 'admin', 'member']

/** Owner first, then the admins; equals as they joined. */
function membersOf({ profile, conversationOf, personOf, roleOf }: DemoServices, id: string): Member[] {
  const conversation = conversationOf(id)
  if (!conversation) return []
  const members = conversation.memberIds.flatMap((memberId): Member[] => {
    const person = memberId === ME ? { ...profile, id: ME } : personOf(memberId)
    if (!person) return []
    return [
      {
        ...withPicture(person),
        decoration: person.decoration ?? null,
        lastSeenAt: memberId === ME ? isoOf(Date.now()) : lastSeenOf(memberId),
        role: roleOf(conversation, memberId),
        rights: conversation.rights?.[memberId] ?? null,
      },
    ]
  })
  return members.sort((a, b) => RANKS.indexOf(a.role) - RANKS.indexOf(b.role))
}

/** I can join again as long as this page lives; the messages stay for it. */
export function leaveConversation(
  { state, outside, conversationOf, roleOf, persist }: DemoServices,
  id: string,
) {
  const left = conversationOf(id)
  if (!left) return
  if (roleOf(left, ME) === 'owner') throw new Error('owner_cannot_leave')
  state.conversations = state.conversations.filter(conversation => conversation !== left)
  const known = outside.findIndex(conversation => conversation.id === id)
  const stranger = { ...left, memberIds: left.memberIds.filter(member => member !== ME) }
  outside.splice(known < 0 ? outside.length : known, known < 0 ? 0 : 1, stranger)
  persist()
}

export const admin = (services: DemoServices) =>
  ({
    listMembers: async conversationId => membersOf(services, conversationId),
    leaveGroup: async conversationId => leaveConversation(services, conversationId),
  }) satisfies Partial<AdminApi>
