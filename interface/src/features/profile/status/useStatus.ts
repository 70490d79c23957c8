import type { BadgeState } from '@/lib/messenger/areas/channels'
import { useMessenger } from '@/providers/messenger/context'
import { createFollowed, useFollowed } from '@/providers/messenger/followed'

const states = createFollowed<BadgeState>({ ask: (api, id) => api.badgeState(id || null), sure: true })

/** Of a channel, or without one of myself. Each return to the screen asks anew. */
export const useStatus = (channelId = '') => useFollowed(states, channelId, !useMessenger().placeholder)
