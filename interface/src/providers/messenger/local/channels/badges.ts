import { onAccountLeft } from '@/lib/messenger/account-scope'
import type { BadgeState, ChannelsApi } from '@/lib/messenger/areas/channels'
import { ME } from '@/providers/messenger/local/core/records'
import type { DemoServices } from '@/providers/messenger/local/core/services'

const CHANNEL: BadgeState = {
  badge: null,
  request: null,
  checklist: { kind: 'channel', inFeed: true },
}
const PROFILE: BadgeState = {
  badge: null,
  request: null,
  checklist: { kind: 'profile', hasAvatar: true, hasName: true, hasBio: true, days: 30, needDays: 7 },
}

const WEB_LINK = /^https?:\/\/[^\s/]*\.[^\s/]*/i

// They outlive the API object, which a new name replaces.
const states = new Map<string, BadgeState>()
onAccountLeft(() => states.clear())

export function badges({ adminConversation }: DemoServices) {
  /** Badges of channels that I don't administer are none of my business. */
  const keyOf = (conversationId?: string | null) =>
    conversationId ? adminConversation(conversationId).id : ME
  const stateOf = (key: string) => states.get(key) ?? (key === ME ? PROFILE : CHANNEL)

  return {
    badgeState: async conversationId => stateOf(keyOf(conversationId)),
    async requestBadge(badge, link, note, conversationId) {
      // Comes first, so whoever isn't an admin is refused before the link is looked at.
      const key = keyOf(conversationId)
      const state = stateOf(key)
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
      // Copied, not changed in place: the starting states are shared, and a request written into
      // one would appear on every channel without an entry.
      const next: BadgeState = { ...state, request }
      states.set(key, next)
      return next
    },
    async dropBadge(conversationId) {
      const key = keyOf(conversationId)
      // Without its entry the key is back at the starting state, so a new request can be made.
      states.delete(key)
      return stateOf(key)
    },
    // Nobody ever decides on a request here.
    badgesFor: async () => ({}),
  } satisfies Partial<ChannelsApi>
}
