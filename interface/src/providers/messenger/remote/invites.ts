/*
 * Manages invite links and requests to join through database functions, and turns their rows into
 * the app's own types with defaults for what is empty. `call` carries these requests and passes
 * each failure through `rpcFailure`; `change` and `rowOf` build on it for calls without an answer
 * and for those with one row. Counting and watching requests go to their table directly. Typed
 * tokens are trimmed and checked before anything is sent.
 */
import { inviteUrl, TOKEN_RULE } from '@/lib/links/invite'
import type { Invite, InviteSettings, InvitesApi, JoinRequest } from '@/lib/messenger/areas/invites'
import { colorForId } from '@/theme/tokens'
import { answerOf } from './core/answer'
import { avatarUrl } from './core/avatars'
import { openLive, type Row } from './core/live'
import { rpcFailure } from './core/refusals'
import type { Remote } from './core/remote'

const REQUESTS = 'conversation_join_requests'

/**
 * Expects the column names of `list_invites`; `primaryInvite` renames its own to match. A null
 * `expiresAt` means no end and a null `usageLimit` no limit.
 */
const inviteOf = (row: Row): Invite => ({
  id: row.invite_id,
  token: row.link_token,
  url: inviteUrl(row.link_token),
  title: row.link_title ?? '',
  primary: Boolean(row.primary_link),
  needsApproval: Boolean(row.approval),
  expiresAt: row.expires ?? null,
  usageLimit: row.max_uses ?? null,
  uses: row.used ?? 0,
  revokedAt: row.revoked ?? null,
  createdAt: row.created ?? '',
  creatorName: row.creator_name ?? '',
  pending: row.waiting ?? 0,
})

/**
 * Creating and updating send the same full set. A setting left out goes along as '' or null, so an
 * update has to repeat those that should stay.
 */
const given = ({ title = '', needsApproval, expiresAt = null, usageLimit = null }: InviteSettings) => ({
  p_title: title.trim(),
  p_needs_approval: needsApproval,
  p_expires_at: expiresAt,
  p_usage_limit: usageLimit,
})

export function invites({ db }: Remote) {
  const call = (name: string, given: object) =>
    answerOf(db.rpc(name, given)).catch(error => {
      throw rpcFailure(error)
    })

  async function change(name: string, given: object): Promise<void> {
    await call(name, given)
  }

  // These functions answer with a list of rows. An empty one and no answer both become null, and
  // the caller decides whether that is an error.
  async function rowOf(name: string, given: object): Promise<Row | null> {
    const rows: Row[] | null = await call(name, given)
    return rows?.[0] ?? null
  }

  // An empty colour counts as none and is replaced by one made from the person's id. An empty
  // `bio` leaves the key out altogether.
  const requestOf = (row: Row): JoinRequest => ({
    userId: row.user_id,
    velmoId: row.velmo_id ?? '',
    displayName: row.display_name ?? '',
    avatarColor: row.avatar_color || colorForId(row.user_id),
    avatarUrl: avatarUrl(db, row.avatar_path),
    decoration: row.decoration ?? null,
    ...(row.bio && { bio: row.bio }),
    requestedAt: row.requested_at,
    viaTitle: row.via_title ?? '',
  })

  return {
    async primaryInvite(id) {
      const row = await rowOf('primary_invite', { p_conversation: id })
      // There is no invite to give back, and the caller is promised one.
      if (!row) throw new Error('invite_invalid')
      // This function names three columns differently from `list_invites`. They are set after the
      // spread, so that `inviteOf` finds them under the names it reads.
      const { link_id: invite_id, link_approval: approval, link_uses: used } = row
      return inviteOf({ ...row, invite_id, approval, used, primary_link: true })
    },
    resetPrimaryInvite: async id => String(await call('reset_primary_invite', { p_conversation: id })),
    listInvites: async id => (await call('list_invites', { p_conversation: id })).map(inviteOf),
    createInvite: async (id, settings) =>
      String(await call('create_invite', { p_conversation: id, ...given(settings) })),
    updateInvite: (id, settings) => change('update_invite', { p_invite: id, ...given(settings) }),
    revokeInvite: id => change('revoke_invite', { p_invite: id }),
    async peekInvite(typed) {
      const token = typed.trim()
      // A text that can't be a token isn't sent at all and ends like an unknown link: as null
      // here, as 'invite_invalid' in `joinByInvite`.
      const row = TOKEN_RULE.test(token) ? await rowOf('peek_invite', { p_token: token }) : null
      if (!row) return null
      return {
        conversationId: row.conversation_id,
        kind: row.kind === 'group' ? 'group' : 'channel',
        title: row.title ?? '',
        description: row.description ?? '',
        avatarUrl: avatarUrl(db, row.avatar_path),
        subscribers: row.subscribers ?? 0,
        adult: Boolean(row.adult),
        needsApproval: Boolean(row.approval),
        joined: Boolean(row.joined),
        requested: Boolean(row.requested),
      }
    },
    async joinByInvite(typed) {
      const token = typed.trim()
      const row = TOKEN_RULE.test(token) ? await rowOf('join_by_invite', { p_token: token }) : null
      if (!row) throw new Error('invite_invalid')
      // Only these two words are taken over; any other outcome without an error counts as having
      // joined.
      const outcome = row.outcome === 'requested' || row.outcome === 'already' ? row.outcome : 'joined'
      return { outcome, conversationId: String(row.conversation) }
    },
    cancelJoinRequest: id => change('cancel_join_request', { p_conversation: id }),
    listJoinRequests: async id => (await call('list_join_requests', { p_conversation: id })).map(requestOf),
    decideJoinRequest: (id, userId, approve) =>
      change('decide_join_request', { p_conversation: id, p_user: userId, p_approve: approve }),
    // An answer that isn't a number counts as 0 requests decided.
    decideAllJoinRequests: async (id, approve) =>
      Number(await call('decide_all_join_requests', { p_conversation: id, p_approve: approve })) || 0,
    async countJoinRequests(id) {
      // With `head` the database sends the number without the rows.
      const { count, error } = await db
        .from(REQUESTS)
        .select('user_id', { count: 'exact', head: true })
        .eq('conversation_id', id)
        .eq('status', 'pending')
      // A failure also gives 0, so the caller can't tell it from nobody waiting.
      return error ? 0 : (count ?? 0)
    },
    watchJoinRequests(id, listener) {
      // The listener gets no row, only the news that something changed, and has to ask again. New
      // requests arrive as INSERT, changes to them as UPDATE, and after a gap in the channel
      // `missed` calls the listener as well.
      const wish = { table: REQUESTS, filter: `conversation_id=eq.${id}`, hear: () => listener() }
      return openLive(
        db,
        'join-requests',
        [
          { ...wish, event: 'INSERT' },
          { ...wish, event: 'UPDATE' },
        ],
        { missed: listener },
      )
    },
  } satisfies InvitesApi
}
