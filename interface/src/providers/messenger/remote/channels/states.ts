import type { BadgeState, ChannelFeedState, ChannelMirror } from '@/lib/messenger/areas/channels'
import type { Row } from '@/providers/messenger/remote/core/live'

export function feedStateOf(row: Row | null): ChannelFeedState {
  const list: Row = row?.checklist ?? {}
  return {
    status: row?.status ?? 'none',
    official: row?.official === true,
    inFeed: row?.in_feed !== false,
    reason: row?.reason ?? null,
    retryAfter: row?.retry_after ?? null,
    strikes: row?.strikes ?? 0,
    checklist: {
      posts: list.posts ?? 0,
      needPosts: list.need_posts ?? 10,
      days: list.days ?? 0,
      needDays: list.need_days ?? 7,
      hasDescription: list.has_description === true,
      hasAvatar: list.has_avatar === true,
    },
  }
}

const checklistOf = (list: Row): BadgeState['checklist'] =>
  list.kind === 'channel'
    ? { kind: 'channel', inFeed: list.in_feed === true }
    : {
        kind: 'profile',
        hasAvatar: list.has_avatar === true,
        hasName: list.has_name === true,
        hasBio: list.has_bio === true,
        days: list.days ?? 0,
        needDays: list.need_days ?? 7,
      }

export function badgeStateOf(row: Row | null): BadgeState {
  const request: Row | null = row?.request ?? null
  return {
    badge: row?.badge ?? null,
    request: request && {
      badge: request.badge,
      link: request.link ?? '',
      note: request.note ?? '',
      status: request.status,
      reason: request.reason ?? null,
      retryAfter: request.retry_after ?? null,
    },
    checklist: checklistOf(row?.checklist ?? {}),
  }
}

export const mirrorOf = (row: Row): ChannelMirror => ({
  channel: row.tg_channel,
  code: row.code,
  verified: Boolean(row.verified_at),
  posted: row.posted ?? 0,
  error: row.last_error ?? null,
})
