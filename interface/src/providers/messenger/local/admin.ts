import { cleanHandle } from '@/lib/links/handle'
import type { AdminApi } from '@/lib/messenger/areas/admin'
import { cutText } from '@/lib/text/cut'
import { assignHandle } from './core/handles'
import { leaveConversation } from './core/leaving'
import { ensurePrimary } from './core/primary-invite'
import { type DemoConversation, ME } from './core/records'
import type { DemoServices } from './core/services'
import { members } from './members'

const DESCRIPTION_LENGTH = 300

export function admin(services: DemoServices): AdminApi {
  const { persist, conversationOf, roleOf, isAdmin, adminConversation } = services

  // An empty or missing `typed` falls back to the handle that the conversation has.
  function open(conversation: DemoConversation, typed?: string | null): string {
    const handle = cleanHandle(typed || conversation.handle || '')
    assignHandle(services, conversation, handle)
    // Set after `assignHandle`, so a handle refused there with an error doesn't leave the
    // conversation public.
    conversation.isPublic = true
    return handle
  }

  function close(conversation: DemoConversation): string {
    conversation.isPublic = false
    if (conversation.kind === 'channel') delete conversation.handle
    // The answer of a closed conversation is the token of its primary invite, where that of an
    // open one is its handle.
    return ensurePrimary(services, conversation).token
  }

  async function setConversationPrivacy(id: string, isPublic: boolean, typed?: string | null) {
    // Asked before `adminConversation`, so a chat of two gets this error whatever my role is.
    if (conversationOf(id)?.kind === 'dm') throw new Error('dm_handle')
    const conversation = adminConversation(id)
    // Being an admin isn't enough for a channel: only its owner opens or closes it.
    if (conversation.kind === 'channel' && roleOf(conversation, ME) !== 'owner') throw new Error('not_owner')
    const answer = isPublic ? open(conversation, typed) : close(conversation)
    persist()
    return answer
  }

  return {
    ...members(services),
    leaveGroup: async conversationId => leaveConversation(services, conversationId),
    setConversationPrivacy,
    async setConversationPublic(id, isPublic) {
      const conversation = conversationOf(id)
      if (conversation?.kind === 'channel') await setConversationPrivacy(id, isPublic)
      else if (conversation && isAdmin(conversation)) {
        // Other kinds change the flag alone: no handle is assigned and no invite is made.
        conversation.isPublic = isPublic
        persist()
      }
    },
    async setConversationHandle(id, typed) {
      // An unknown id counts as a chat of two and is refused in the same way.
      const kind = conversationOf(id)?.kind ?? 'dm'
      if (kind === 'dm') throw new Error('dm_handle')
      const conversation = adminConversation(id)
      // Only an explicit false refuses; a channel whose `isPublic` isn't set can take a handle.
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
      // Stands before the first assignment, so a blank title leaves the description and decoration
      // as they were. A missing title passes.
      if (title?.trim() === '') throw new Error('bad_title')
      if (title !== undefined) conversation.title = title.trim()
      if (description !== undefined)
        conversation.description = cutText(description.trim(), 0, DESCRIPTION_LENGTH)
      if (decoration !== undefined) conversation.decoration = decoration
      persist()
    },
  }
}
