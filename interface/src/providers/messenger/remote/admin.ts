/*
 * Carries out the administration of a conversation as database functions and column updates, and
 * turns the rows that come back into the app's records of members and bans. Most operations go
 * through `call`, which leaves the reading of answer and error to `answerOf`; `change` does the
 * same and drops the answer. Banning with options and opening a channel look at the error
 * themselves, because they go on in a plainer way when the database lacks the function.
 */
import { LIMIT_HEADER } from '@/lib/backend/time-limits'
import type { AdminApi, BannedMember, Member } from '@/lib/messenger/areas/admin'
import { colorForId } from '@/theme/tokens'
import { answerOf } from './core/answer'
import { avatarUrl } from './core/avatars'
import type { Row } from './core/live'
import { missingFunction, rpcFailure } from './core/refusals'
import type { Remote } from './core/remote'
import { setColumns } from './core/settings'

/** A channel may have a hundred thousand. */
const MEMBERS_MS = 60_000

export function admin({ db }: Remote) {
  const call = (name: string, given: object) => answerOf(db.rpc(name, given))

  async function change(name: string, given: object): Promise<void> {
    await call(name, given)
  }

  // `rights` is null unless the row holds an array. `isBot` is left out altogether unless the row
  // has a boolean, as spreading false adds no key.
  const memberOf = (row: Row): Member => ({
    id: row.id,
    velmoId: row.velmo_id,
    displayName: row.display_name,
    avatarColor: row.avatar_color,
    avatarUrl: avatarUrl(db, row.avatar_path),
    decoration: row.decoration ?? null,
    role: row.role,
    lastSeenAt: row.last_seen_at ?? null,
    rights: Array.isArray(row.rights) ? row.rights : null,
    ...(typeof row.is_bot === 'boolean' && { isBot: row.is_bot }),
  })

  // Name, handle and colour may be missing here, unlike in `memberOf`; a missing colour is worked
  // out from the id.
  const bannedOf = (row: Row): BannedMember => ({
    id: row.id,
    velmoId: row.velmo_id ?? '',
    displayName: row.display_name ?? '',
    avatarColor: row.avatar_color ?? colorForId(row.id),
    avatarUrl: avatarUrl(db, row.avatar_path),
    decoration: row.decoration ?? null,
    bannedUntil: row.until ?? null,
    banReason: row.reason ?? '',
  })

  return {
    async setConversationPublic(id, isPublic) {
      const { data } = await db.from('conversations').select('kind').eq('id', id).maybeSingle()
      if (data?.kind === 'channel') {
        const given = { p_conversation: id, p_public: isPublic }
        const { error } = await db.rpc('set_conversation_privacy', given)
        if (!error) return
        // Only a missing function leads on to the plain column update. Any other refusal is
        // thrown, so that a forbidden change isn't tried again by another way.
        if (!missingFunction(error)) throw error
      }
      await setColumns(db, id, { is_public: isPublic })
    },
    setConversationAdult: (id, adult) => setColumns(db, id, { adult }),
    async updateConversation(id, { title, description, decoration }) {
      // A title that isn't given passes, as undefined is not ''. One of mere spaces is refused,
      // while an empty description may be saved.
      if (title?.trim() === '') throw new Error('bad_title')
      const given = { title: title?.trim(), description: description?.trim(), decoration }
      // Only undefined is dropped: a decoration of null stays and is written. `{ title: ' News '
      // }` becomes `{ title: 'News' }`, and the other columns aren't touched.
      const changes = Object.fromEntries(Object.entries(given).filter(([, value]) => value !== undefined))
      if (Object.keys(changes).length) await setColumns(db, id, changes)
    },
    async listMembers(id) {
      // Doesn't use `call`, since the header has to be set on the request before it is awaited.
      const all = db.rpc('list_members', { p_conversation: id }).setHeader(LIMIT_HEADER, String(MEMBERS_MS))
      return (await answerOf(all)).map(memberOf)
    },
    setMemberRole: (id, userId, role) =>
      change('set_member_role', { p_conversation: id, p_user: userId, p_role: role }),
    transferOwnership: (id, userId) => change('transfer_ownership', { p_conversation: id, p_user: userId }),
    setMemberRights: (id, userId, rights) =>
      change('set_member_rights', { p_conversation: id, p_user: userId, p_rights: rights }),
    removeMember: (id, userId) => change('remove_member', { p_conversation: id, p_user: userId }),
    async banMember(id, userId, options) {
      const given = { p_conversation: id, p_user: userId }
      if (options) {
        // Even empty options send all the terms: no end, no reason, no wipe.
        const { until = null, reason = '', wipe = false } = options
        const terms = { p_until: until, p_reason: reason, p_wipe: wipe }
        const { error } = await db.rpc('ban_member', { ...given, ...terms })
        if (!error) return
        if (!missingFunction(error)) throw error
      }
      // Reached without options, or when the database has no function that takes the terms; the
      // ban then goes without them.
      await change('ban_member', given)
    },
    unbanMember: (id, userId) => change('unban_member', { p_conversation: id, p_user: userId }),
    listBans: async id => (await call('list_bans', { p_conversation: id })).map(bannedOf),
    setConversationHandle: (id, handle) =>
      call('set_conversation_handle', { p_conversation: id, p_handle: handle }),
    async setConversationPrivacy(id, isPublic, handle) {
      // An empty handle goes as null.
      const given = { p_conversation: id, p_public: isPublic, p_handle: handle || null }
      const answer = await call('set_conversation_privacy', given).catch(error => {
        throw rpcFailure(error)
      })
      return String(answer ?? '')
    },
    leaveGroup: id => change('unsubscribe_channel', { p_conversation: id }),
  } satisfies AdminApi
}
