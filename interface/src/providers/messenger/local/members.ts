import type { AdminApi, BannedMember, Member } from '@/lib/messenger/areas/admin'
import type { AdminRight, MemberRole } from '@/lib/messenger/records/conversation'
import { mayAppoint, rightsOf } from '@/lib/messenger/rights'
import { type DemoConversation, ME } from './core/records'
import { lastSeenOf } from './core/seed'
import { type DemoServices, isoOf } from './core/services'

/**
 * The position is the sort key in listMembers, so the order of the words matters.
 */
const RANKS = ['owner', 'admin', 'member']

type MembersApi = Pick<
  AdminApi,
  | 'listMembers'
  | 'transferOwnership'
  | 'setMemberRole'
  | 'setMemberRights'
  | 'removeMember'
  | 'banMember'
  | 'unbanMember'
  | 'listBans'
>

/** Who is in a group or channel of the demo, what they may do, and who is kept out. */
export function members(services: DemoServices): MembersApi {
  const { profile, messages, persist, personOf, conversationOf, roleOf, adminConversation } = services

  // Rights of null mean that no list was set for this person. The pair is the form that mayAppoint
  // and rightsOf take.
  const holder = (conversation: DemoConversation, userId: string) => ({
    role: roleOf(conversation, userId),
    rights: conversation.rights?.[userId] ?? null,
  })

  /** Refuses with the word whoever may not have admins there. */
  function staffOf(id: string, word: string): DemoConversation {
    // An unknown conversation is refused with the same word as a missing permission.
    const conversation = conversationOf(id)
    if (!conversation || !mayAppoint(holder(conversation, ME))) throw new Error(word)
    return conversation
  }

  function setRole(conversation: DemoConversation, userId: string, role: MemberRole) {
    const { [userId]: _, ...others } = conversation.roles ?? { [ME]: 'owner' as const }
    conversation.roles = role === 'member' ? others : { ...others, [userId]: role }
  }

  // Null removes the entry, while an empty list is kept and means an admin without rights.
  function setRights(conversation: DemoConversation, userId: string, rights: AdminRight[] | null) {
    const { [userId]: _, ...others } = conversation.rights ?? {}
    conversation.rights = rights ? { ...others, [userId]: rights } : others
  }

  // The role goes too, so that nobody outside the group is left with one.
  function takeOut(conversation: DemoConversation, userId: string) {
    setRole(conversation, userId, 'member')
    conversation.memberIds = conversation.memberIds.filter(id => id !== userId)
  }

  function wipe({ id }: DemoConversation, userId: string) {
    for (const message of messages.of(id)) {
      // System lines stay. Messages already deleted are passed over, so that watchers don't hear
      // of them twice.
      if (message.senderId !== userId || message.system || message.deleted) continue
      messages.edit(message.id, { deleted: true })
      services.messageChanged.emit({ id: message.id, body: '', editedAt: null, deleted: true })
    }
  }

  return {
    async listMembers(id) {
      const conversation = conversationOf(id)
      if (!conversation) return []
      // Someone whose record can't be found is left out of the list rather than shown half empty.
      // My own data comes from the profile and not from personOf.
      const rows = conversation.memberIds.flatMap((memberId): Member[] => {
        const person = memberId === ME ? { ...profile, id: ME } : personOf(memberId)
        if (!person) return []
        return [
          {
            ...person,
            avatarUrl: person.avatarUrl ?? services.galleries.mainOf(memberId),
            decoration: person.decoration ?? null,
            lastSeenAt: memberId === ME ? isoOf(Date.now()) : lastSeenOf(memberId),
            ...holder(conversation, memberId),
          },
        ]
      })
      // Equals stay as they joined.
      return rows.sort((a, b) => RANKS.indexOf(a.role) - RANKS.indexOf(b.role))
    },
    async transferOwnership(id, userId) {
      const conversation = conversationOf(id)
      if (!conversation || roleOf(conversation, ME) !== 'owner') throw new Error('not_owner')
      if (userId === ME) throw new Error('owner_self')
      if (!conversation.memberIds.includes(userId) || personOf(userId)?.isBot) throw new Error('no_subject')
      setRole(conversation, ME, 'admin')
      setRole(conversation, userId, 'owner')
      // Lists set for the former roles are dropped for both, so the new owner isn't held to the
      // few rights of an earlier admin.
      for (const each of [ME, userId]) setRights(conversation, each, null)
      persist()
    },
    async setMemberRole(id, userId, role) {
      const conversation = staffOf(id, 'not_owner')
      // The owner's role can't be changed here, only handed over by transferOwnership.
      if (roleOf(conversation, userId) === 'owner') throw new Error('owner_role')
      if (!conversation.memberIds.includes(userId)) throw new Error('no_subject')
      setRole(conversation, userId, role)
      // Rights belong to admins. Naming an admin again as admin leaves the list as it is.
      if (role === 'member') setRights(conversation, userId, null)
      persist()
    },
    async setMemberRights(id, userId, rights) {
      const conversation = staffOf(id, 'not_admin')
      const known = holder(conversation, userId)
      if (known.role === 'owner') throw new Error('owner_role')
      if (known.role !== 'admin') throw new Error('not_admin')
      // Nobody gives or takes what they don't hold.
      const mine = rightsOf(holder(conversation, ME))
      const kept = rightsOf(known).filter(right => !mine.includes(right))
      setRights(conversation, userId, [...rights.filter(right => mine.includes(right)), ...kept])
      persist()
    },
    async removeMember(id, userId) {
      const conversation = adminConversation(id)
      if (roleOf(conversation, userId) === 'owner') throw new Error('owner_stays')
      takeOut(conversation, userId)
      persist()
    },
    async banMember(id, userId, terms) {
      const conversation = adminConversation(id)
      if (userId === ME) throw new Error('ban_self')
      if (roleOf(conversation, userId) === 'owner') throw new Error('ban_owner')
      const { until = null, reason = '' } = terms ?? {}
      // New terms replace the old ones whole, and the set below keeps a person banned twice from
      // being listed twice.
      conversation.banTerms = { ...conversation.banTerms, [userId]: { until, reason } }
      conversation.bans = [...new Set([...(conversation.bans ?? []), userId])]
      takeOut(conversation, userId)
      // Runs before persist, so that the ban and the deleted messages are stored together.
      if (terms?.wipe) wipe(conversation, userId)
      persist()
    },
    async unbanMember(id, userId) {
      const conversation = adminConversation(id)
      // This lifts the ban but doesn't bring the person back into memberIds. The terms stay behind
      // unseen, since listBans goes by bans, and the next ban overwrites them.
      conversation.bans = conversation.bans?.filter(each => each !== userId)
      persist()
    },
    async listBans(id) {
      const { bans = [], banTerms } = adminConversation(id)
      return bans.flatMap((userId): BannedMember[] => {
        const person = personOf(userId)
        if (!person) return []
        // A ban without stored terms reads as one without an end or a reason.
        const { until = null, reason = '' } = banTerms?.[userId] ?? {}
        return [{ ...person, decoration: person.decoration ?? null, bannedUntil: until, banReason: reason }]
      })
    },
  }
}
