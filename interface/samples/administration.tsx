/*
 * Draws the channel settings sections once for each state they can be handed, and a ban sheet that
 * a row opens. The sections get a messenger whose two state calls are replaced by lookups in the
 * tables below, while the rest of the api stays as the provider gave it. The table keys double as
 * conversation ids, which is how a section finds its state.
 */
import { useMemo, useState } from 'react'
import { BanSheet } from '@/features/administration/entry'
import { BrowseSection } from '@/features/administration/settings/BrowseSection'
import { MirrorSection } from '@/features/administration/settings/MirrorSection'
import type { ChannelFeedState, ChannelMirror } from '@/lib/messenger/areas/channels'
import { pause } from '@/lib/timers'
import { MessengerContext, useMessenger } from '@/providers/messenger/context'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import panel from './panel.module.css'

export const title = 'Running a channel'

/**
 * Both counts are over their need, 12 posts for 10 and 9 days for 7, so entries that should fall
 * short must lower something.
 */
const ready = { posts: 12, needPosts: 10, days: 9, needDays: 7, hasDescription: true, hasAvatar: true }

/**
 * The overrides are spread last and win. The merge is shallow: a checklist passed here replaces
 * the whole one, which is why 'young' spreads ready again and changes just posts, to 9 of 10, and
 * the avatar.
 */
const feed = (more: Partial<ChannelFeedState>): ChannelFeedState => ({
  status: 'none',
  official: false,
  inFeed: true,
  reason: null,
  retryAfter: null,
  strikes: 0,
  checklist: ready,
  ...more,
})

/**
 * A new entry gets its own section with no other change. The far retryAfter of 'rejected' keeps
 * that date in the future.
 */
const reviews: Record<string, ChannelFeedState> = {
  young: feed({ checklist: { ...ready, posts: 9, hasAvatar: false } }),
  ready: feed({}),
  pending: feed({ status: 'pending' }),
  approved: feed({ status: 'approved', strikes: 2 }),
  'left the feed': feed({ status: 'approved', inFeed: false }),
  rejected: feed({ status: 'rejected', reason: 'Too few words', retryAfter: '2999-05-01T00:00:00Z' }),
  blocked: feed({ status: 'blocked' }),
}

const mirror = { channel: 'mountains', code: 'velmo-1a2b3c', verified: false, posted: 0, error: null }

const mirrors: Record<string, ChannelMirror | null> = {
  none: null,
  waiting: mirror,
  'not found': { ...mirror, error: 'not_public' },
  connected: { ...mirror, verified: true, posted: 31 },
  stopped: { ...mirror, verified: true, posted: 31, error: 'not_admin' },
}

export default function Administration() {
  const api = useMessenger()
  const [isOpen, open] = useState(false)
  // Memoised so that opening the sheet doesn't make a new context value, which would draw the
  // consumers under it again. The two lookups must follow the spread to replace the api's own
  // methods.
  const withStates = useMemo(
    () => ({
      ...api,
      channelFeedState: async (id: string) => reviews[id] ?? null,
      tgMirror: async (id: string) => mirrors[id] ?? null,
    }),
    [api],
  )
  return (
    <div className={panel.column}>
      <ListGroup>
        <ListRow title="Block somebody" onPress={() => open(true)} />
      </ListGroup>
      <BanSheet visible={isOpen} name="Ann Lee" onBan={() => pause(800)} onClose={() => open(false)} />
      <MessengerContext value={withStates}>
        {Object.keys(reviews).map(id => (
          <BrowseSection key={id} conversationId={id}>
            {null}
          </BrowseSection>
        ))}
        {Object.keys(mirrors).map(id => (
          <MirrorSection key={id} conversationId={id} />
        ))}
      </MessengerContext>
    </div>
  )
}
