/*
 * Finds channels and groups by address, searches channels by words, and lets me join or leave. The
 * demo keeps conversations in two lists: those in state, and those outside that can be reached by
 * address alone. Joining moves a record from outside into state when needed and then adds me to
 * its members. Results are handed out as cards built from the record at that moment.
 */
import { cleanHandle } from '@/lib/links/handle'
import type { ChannelCard, ChannelsApi } from '@/lib/messenger/areas/channels'
import { hasWords, searchForm } from '@/lib/text/search-form'
import { leaveConversation } from '@/providers/messenger/local/core/leaving'
import { type DemoConversation, ME } from '@/providers/messenger/local/core/records'
import type { DemoServices } from '@/providers/messenger/local/core/services'

/** Groups are found by their address also while they are closed. */
export const answersTo = (typed: string) => {
  // Only the typed side is cleaned, so stored handles must already be in that form to be equal.
  const wanted = cleanHandle(typed)
  return ({ kind, handle, isPublic }: DemoConversation) =>
    kind !== 'dm' && Boolean(handle) && handle === wanted && (isPublic !== false || kind === 'group')
}

export const cardOf = (services: DemoServices, conversation: DemoConversation): ChannelCard => ({
  id: conversation.id,
  handle: conversation.handle ?? '',
  kind: conversation.kind === 'group' ? 'group' : 'channel',
  title: services.titleOf(conversation),
  description: conversation.description ?? '',
  subscribers: conversation.memberIds.length,
  joined: conversation.memberIds.includes(ME),
  canPost: services.isAdmin(conversation),
  adult: conversation.adult ?? false,
  protected: conversation.protected ?? false,
})

export function finding(services: DemoServices) {
  const { state, outside } = services
  return {
    async findChannel(handle) {
      const found = [...state.conversations, ...outside].find(answersTo(handle))
      return found ? cardOf(services, found) : null
    },
    async searchChannels(query) {
      const wanted = searchForm(cleanHandle(query))
      // Stops here when cleaning has left nothing, as with a bare @.
      if (!wanted) return []
      // Searches state alone: what is outside can be found only by its full address.
      return state.conversations
        .filter(
          ({ kind, handle, isPublic, adult }) =>
            kind === 'channel' && isPublic !== false && handle && (!adult || state.showAdult),
        )
        .filter(({ title, handle }) => hasWords(`${title ?? ''} ${handle}`, wanted))
        .map(found => cardOf(services, found))
    },
    featuredChannels: async () => [],
    async subscribeChannel(handle) {
      const isWanted = answersTo(handle)
      const away = outside.findIndex(isWanted)
      // Splice takes the record out of one list as push puts it into the other, so it is never in
      // both. It stays outside if state already has a conversation with that address.
      if (away >= 0 && !state.conversations.some(isWanted))
        state.conversations.push(...outside.splice(away, 1))
      const channel = state.conversations.find(isWanted)
      if (!channel) throw new Error('no_channel')
      // Joining again adds no second membership and just returns the id.
      if (!channel.memberIds.includes(ME)) {
        channel.memberIds.push(ME)
        services.persist()
      }
      return channel.id
    },
    unsubscribeChannel: async conversationId => leaveConversation(services, conversationId),
  } satisfies Partial<ChannelsApi>
}
