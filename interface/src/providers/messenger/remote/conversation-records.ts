import type { BackendClient } from '@/lib/backend/client'
import { initialsOf } from '@/lib/media-kinds/people'
import { laterOf } from '@/lib/messenger/message-order'
import type { ConversationRow, ConversationView } from '@/lib/messenger/records/conversation'
import { may } from '@/lib/messenger/rights'
import { listOf } from '@/lib/messenger/untrusted'
import { colorForId } from '@/theme/tokens'
import { avatarUrl } from './core/avatars'
import type { Row } from './core/live'

/** A chat in the list, from a row of `list_conversations`. */
export function listRowOf(db: BackendClient, row: Row): ConversationRow {
  const mine = Boolean(row.preview_mine)
  return {
    id: row.id,
    kind: row.kind,
    title: row.title,
    preview: row.preview ?? '',
    previewType: row.preview_type ?? undefined,
    previewAuthor: (!mine && row.preview_author) || undefined,
    previewMine: mine,
    previewRead: mine ? Boolean(row.preview_read) : undefined,
    previewEndsAt: row.preview_ends_at ?? undefined,
    avatarColor: row.peer_avatar_color || colorForId(row.id),
    avatarUrl: avatarUrl(db, row.avatar_path),
    decoration: row.decoration ?? null,
    muted: Boolean(row.muted),
    pinned: Boolean(row.pinned),
    archived: Boolean(row.archived),
    initials: initialsOf(row.title),
    unread: row.unread ?? 0,
    updatedAt: row.updated_at,
    membersCount: row.members_count ?? 2,
    peerId: row.peer_id ?? undefined,
    selfChat: row.self_chat ?? undefined,
    peerKivId: row.peer_velmo_id ?? undefined,
    peerLastSeenAt: row.peer_last_seen_at ?? null,
    peerIsBot: row.peer_is_bot ?? undefined,
    canPost: row.can_post ?? undefined,
    myRole: row.my_role ?? undefined,
  }
}

/** An opened conversation, from its row with those of its members. */
export function viewOf(db: BackendClient, myId: string, row: Row, muted: boolean): ConversationView {
  const members = listOf(row.conversation_members) as Row[]
  const mine = members.find(member => member.user_id === myId)
  const isDm = row.kind === 'dm'
  const others = members.filter(member => member.user_id !== myId)
  const other = isDm ? others[0] : undefined
  // The gateway answers one record or a list of one.
  const peer: Row | undefined = [other?.profiles].flat()[0] ?? undefined
  const title: string = row.title || (row.kind === 'channel' ? row.handle : peer?.display_name) || ''
  const role = {
    kind: row.kind,
    myRole: isDm ? undefined : (mine?.role ?? 'member'),
    myRights: Array.isArray(mine?.rights) ? mine.rights : null,
  }
  return {
    ...role,
    id: row.id,
    title,
    initials: initialsOf(title),
    preview: '',
    unread: 0,
    muted,
    avatarColor: peer?.avatar_color || colorForId(row.id),
    avatarUrl: avatarUrl(db, row.avatar_path || peer?.avatar_path),
    decoration: isDm ? (peer?.decoration ?? null) : row.decoration,
    updatedAt: row.updated_at,
    membersCount: row.membership?.count ?? (members.length || 2),
    adminsCount: isDm ? undefined : members.filter(member => member.role !== 'member').length,
    handle: row.handle ?? undefined,
    description: row.description ?? undefined,
    commentsOff: row.comments_off,
    suggestionsOn: row.suggestions_on ?? undefined,
    topicsOn: row.topics_on,
    translate: row.translate ?? undefined,
    inFeed: row.in_feed,
    language: row.language,
    isPublic: row.is_public,
    adult: row.adult,
    canPost: !row.frozen && (row.kind !== 'channel' || may(role, 'post')),
    frozen: row.frozen || undefined,
    canManage: mine?.role === 'owner' || mine?.role === 'admin',
    peerId: peer?.id,
    peerKivId: peer?.velmo_id,
    peerLastSeenAt: peer?.last_seen_at ?? null,
    peerIsBot: peer?.is_bot ?? undefined,
    peerReadAt: others.reduce<string | null>(
      (newest, { last_read_at }) => laterOf(newest, last_read_at ?? null),
      row.membership?.read_at ?? null,
    ),
    myReadAt: mine?.last_read_at ?? null,
  }
}
