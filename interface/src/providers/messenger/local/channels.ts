import { onAccountLeft } from '@/lib/messenger/account-scope'
import type { BadgeState, ChannelCard, ChannelMirror, ChannelsApi } from '@/lib/messenger/areas/channels'
import { hasWords, searchForm } from '@/lib/text/search-form'
import { handleOf } from './core/handles'
import { leaveConversation } from './core/leaving'
import { type DemoConversation, ME } from './core/records'
import type { DemoServices } from './core/services'

// They outlive the API object, which a new name replaces.
const mirrors = new Map<string, ChannelMirror>()
onAccountLeft(() => mirrors.clear())

const CHANNEL_BADGE: BadgeState = {
  badge: null,
  request: null,
  checklist: { kind: 'channel', inFeed: true },
}
const PROFILE_BADGE: BadgeState = {
  badge: null,
  request: null,
  checklist: { kind: 'profile', hasAvatar: true, hasName: true, hasBio: true, days: 30, needDays: 7 },
}

const WEB_LINK = /^https?:\/\/[^\s/]*\.[^\s/]*/i

const proof = () =>
  `velmo-${crypto.getRandomValues(new Uint32Array(1))[0]!.toString(16).padStart(8, '0').slice(2)}`

/** Groups are found by their address also while they are closed. */
const answersTo = (typed: string) => {
  const wanted = handleOf(typed)
  return ({ kind, handle, isPublic }: DemoConversation) =>
    kind !== 'dm' && Boolean(handle) && handle === wanted && (isPublic !== false || kind === 'group')
}

export function channels(services: DemoServices) {
  const { state, outside } = services
  const hidden = new Set<string>()
  const badges = new Map<string, BadgeState>()

  const cardOf = (conversation: DemoConversation): ChannelCard => ({
    id: conversation.id,
    handle: conversation.handle ?? '',
    kind: conversation.kind === 'group' ? 'group' : 'channel',
    title: services.titleOf(conversation),
    description: conversation.description ?? '',
    subscribers: conversation.memberIds.length,
    joined: conversation.memberIds.includes(ME),
    canPost: services.isAdmin(conversation),
    adult: conversation.adult ?? false,
  })

  /** Badges of channels that I don't administer are none of my business. */
  const badgeKey = (conversationId?: string | null) =>
    conversationId ? services.adminConversation(conversationId).id : ME
  const badgeOf = (key: string) => badges.get(key) ?? (key === ME ? PROFILE_BADGE : CHANNEL_BADGE)

  return {
    tgMirror: async conversationId => mirrors.get(conversationId) ?? null,
    async setTgMirror(conversationId, address) {
      const channel = address.slice(address.lastIndexOf('/') + 1).replace(/^@/, '')
      const code = proof()
      mirrors.set(conversationId, { channel, code, verified: false, posted: 0, error: null })
      return code
    },
    removeTgMirror: async conversationId => void mirrors.delete(conversationId),
    badgeState: async conversationId => badgeOf(badgeKey(conversationId)),
    async requestBadge(badge, link, note, conversationId) {
      const key = badgeKey(conversationId)
      const state = badgeOf(key)
      if (!WEB_LINK.test(link.trim())) throw new Error('badge_bad_link')
      if (state.request?.status === 'pending') throw new Error('badge_pending')
      const request = {
        badge,
        link: link.trim(),
        note,
        status: 'pending',
        reason: null,
        retryAfter: null,
      } as const
      const next: BadgeState = { ...state, request }
      badges.set(key, next)
      return next
    },
    async dropBadge(conversationId) {
      const key = badgeKey(conversationId)
      badges.delete(key)
      return badgeOf(key)
    },
    // Nobody ever decides on a request here.
    badgesFor: async () => ({}),
    async findChannel(handle) {
      const found = [...state.conversations, ...outside].find(answersTo(handle))
      return found ? cardOf(found) : null
    },
    async searchChannels(query) {
      const wanted = searchForm(handleOf(query))
      if (!wanted) return []
      return state.conversations
        .filter(
          ({ kind, handle, isPublic, adult }) => kind === 'channel' && isPublic !== false && handle && !adult,
        )
        .filter(({ title, handle }) => hasWords(`${title ?? ''} ${handle}`, wanted))
        .map(cardOf)
    },
    async subscribeChannel(handle) {
      const isWanted = answersTo(handle)
      const away = outside.findIndex(isWanted)
      if (away >= 0 && !state.conversations.some(isWanted))
        state.conversations.push(...outside.splice(away, 1))
      const channel = state.conversations.find(isWanted)
      if (!channel) throw new Error('no_channel')
      if (!channel.memberIds.includes(ME)) {
        channel.memberIds.push(ME)
        services.persist()
      }
      return channel.id
    },
    unsubscribeChannel: async conversationId => leaveConversation(services, conversationId),
    featuredChannels: async () => [],
    hideFeedChannel: async conversationId => void hidden.add(conversationId),
    showFeedChannel: async conversationId => void hidden.delete(conversationId),
    hiddenFeedChannels: async () =>
      [...hidden]
        .map(services.conversationOf)
        .filter(conversation => conversation !== undefined)
        .map(cardOf),
  } satisfies Partial<ChannelsApi>
}
