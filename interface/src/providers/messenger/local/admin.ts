import type { AdminApi, Member } from '@/lib/messenger/areas/admin'
import { notReadyAreas } from '@/lib/messenger/not-ready'
import { cutText } from '@/lib/text/cut'
import { assignHandle, cleanHandle } from './core/handles'
import { leaveConversation } from './core/leaving'
import { ensurePrimary } from './core/primary-invite'
import { type DemoConversation, ME } from './core/records'
import { lastSeenOf } from './core/seed'
import { type DemoServices, isoOf } from './core/services'

const RANKS = ['owner', 'admin', 'member']

const DESCRIPTION_LENGTH = 300

export function admin(services: DemoServices): AdminApi {
  const { profile, persist, conversationOf, personOf, roleOf, isAdmin, adminConversation } = services

  /** Owner first, then the admins; equals as they joined. */
  function membersOf(id: string): Member[] {
    const conversation = conversationOf(id)
    if (!conversation) return []
    const members = conversation.memberIds.flatMap((memberId): Member[] => {
      const person = memberId === ME ? { ...profile, id: ME } : personOf(memberId)
      if (!person) return []
      return [
        {
          ...person,
          avatarUrl: person.avatarUrl ?? services.galleries.mainOf(memberId),
          decoration: person.decoration ?? null,
          lastSeenAt: memberId === ME ? isoOf(Date.now()) : lastSeenOf(memberId),
          role: roleOf(conversation, memberId),
          rights: conversation.rights?.[memberId] ?? null,
        },
      ]
    })
    return members.sort((a, b) => RANKS.indexOf(a.role) - RANKS.indexOf(b.role))
  }

  function open(conversation: DemoConversation, typed?: string | null): string {
    const handle = cleanHandle(typed || conversation.handle || '')
    assignHandle(services, conversation, handle)
    conversation.isPublic = true
    return handle
  }

  function close(conversation: DemoConversation): string {
    conversation.isPublic = false
    if (conversation.kind === 'channel') delete conversation.handle
    return ensurePrimary(services, conversation).token
  }

  async function setConversationPrivacy(id: string, isPublic: boolean, typed?: string | null) {
    if (conversationOf(id)?.kind === 'dm') throw new Error('dm_handle')
    const conversation = adminConversation(id)
    if (conversation.kind === 'channel' && roleOf(conversation, ME) !== 'owner') throw new Error('not_owner')
    const answer = isPublic ? open(conversation, typed) : close(conversation)
    persist()
    return answer
  }

  return {
    ...notReadyAreas.admin,
    listMembers: async conversationId => membersOf(conversationId),
    leaveGroup: async conversationId => leaveConversation(services, conversationId),
    setConversationPrivacy,
    async setConversationPublic(id, isPublic) {
      const conversation = conversationOf(id)
      if (conversation?.kind === 'channel') await setConversationPrivacy(id, isPublic)
      else if (conversation && isAdmin(conversation)) {
        conversation.isPublic = isPublic
        persist()
      }
    },
    async setConversationHandle(id, typed) {
      const kind = conversationOf(id)?.kind ?? 'dm'
      if (kind === 'dm') throw new Error('dm_handle')
      const conversation = adminConversation(id)
      if (kind === 'channel' && conversation.isPublic === false) throw new Error('private_no_handle')
      const handle = cleanHandle(typed)
      assignHandle(services, conversation, handle)
      persist()
      return handle
    },
    async setConversationAdult(id, adult) {
      const conversation = conversationOf(id)
      if (!conversation || !isAdmin(conversation)) return
      conversation.adult = adult
      persist()
    },
    async updateConversation(id, { title, description, decoration }) {
      const conversation = adminConversation(id)
      if (title?.trim() === '') throw new Error('bad_title')
      if (title !== undefined) conversation.title = title.trim()
      if (description !== undefined)
        conversation.description = cutText(description.trim(), 0, DESCRIPTION_LENGTH)
      if (decoration !== undefined) conversation.decoration = decoration
      persist()
    },
  }
}
