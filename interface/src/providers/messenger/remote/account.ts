/*
 * Carries out the account area for the signed-in person, mostly by calling database functions by
 * name. Failures take different ways: what the person asked for throws, while what only feeds a
 * badge or counter falls back to a plain value. Profile changes are written to the table directly,
 * with a second, smaller write for backends that lack the newer columns. Pictures are handed to a
 * module that is loaded on first use.
 */
import { revokeOtherSessions } from '@/lib/accounts/other-sessions'
import type { AccountApi, ProfileChanges } from '@/lib/messenger/areas/account'
import { profileOf } from '@/providers/auth/profile'
import { answerOf } from './core/answer'
import type { Row } from './core/live'
import { descend, type Refusal, rpcFailure } from './core/refusals'
import type { Remote } from './core/remote'

const ignore = () => {}

/**
 * Keyed by every field of `ProfileChanges`, so a new field doesn't compile until its column is
 * named here. `newer` below holds column names, not field names.
 */
const columns: Record<keyof ProfileChanges, string> = {
  displayName: 'display_name',
  avatarColor: 'avatar_color',
  bio: 'bio',
  decoration: 'decoration',
  links: 'links',
  showAdult: 'show_adult',
  nameColor: 'name_color',
}
/** What an older backend may lack. */
const newer = new Set(['links', 'decoration', 'show_adult', 'name_color'])

export function account(remote: Remote): AccountApi {
  const { db, me } = remote

  /** Apart, as the chat list asks this area and needs no uploads. */
  const galleries = async () => (await import('./account/avatars')).galleries(remote)

  const call = (name: string, args?: Row) => answerOf(db.rpc(name, args))

  // The client reports a failure in `error` and doesn't throw, so without the check a refusal
  // would pass for an empty answer.
  async function change(name: string, args?: Row) {
    const { data, error } = await db.rpc(name, args)
    if (error) throw rpcFailure(error)
    return data
  }

  /** What feeds a badge or a counter can do without an answer. */
  const ask = async <T>(name: string, otherwise: T): Promise<T> => {
    const { data, error } = await db.rpc(name)
    // Only null and undefined give way to `otherwise`; a 0 or a false from the server is kept.
    return error || data == null ? otherwise : data
  }

  // Asks for the whole row back, as the profile is built from what is stored and not from what was
  // sent.
  const write = (row: Row): Promise<Row> =>
    answerOf(db.from('profiles').update(row).eq('id', me.id).select('*').single())

  return {
    setAvatar: async (...given) => (await galleries()).setAvatar(...given),
    addAvatar: async (...given) => (await galleries()).addAvatar(...given),
    listAvatars: async of => (await galleries()).listAvatars(of),
    setMainAvatar: async (...given) => (await galleries()).setMainAvatar(...given),
    removeAvatar: async (...given) => (await galleries()).removeAvatar(...given),
    async listDevices() {
      const rows: Row[] = await call('my_devices')
      return rows.map(({ id, device, current, started_at, seen_at }) => ({
        id,
        device: device || 'web',
        current,
        startedAt: started_at,
        seenAt: seen_at,
      }))
    },
    async revokeDevice(deviceId) {
      await call('revoke_device', { p_id: deviceId })
    },
    revokeOtherDevices: keepPushTokens => revokeOtherSessions(db, keepPushTokens),
    // A setting left out is sent as null, because JSON would drop an undefined argument
    // altogether.
    async setPrivacy({ showLastSeen = null, sendReadReceipts = null, whoCanMessage = null }) {
      await call('set_privacy', {
        p_show_last_seen: showLastSeen,
        p_send_read_receipts: sendReadReceipts,
        p_who_can_message: whoCanMessage,
      })
    },
    setVelmoId: velmoId => call('set_velmo_id', { p_new: velmoId }),
    async groupInvites() {
      const privacy = await change('my_privacy')
      // Anything but the exact word counts as the narrower choice, a missing answer included.
      return privacy?.group_invites === 'everyone' ? 'everyone' : 'contacts'
    },
    async setGroupInvites(who) {
      await change('set_group_invites', { p_value: who })
    },
    async updateProfile(changes) {
      // Only undefined means untouched. An empty text or an empty list is a change and is written.
      const given = Object.entries(changes).filter(([, value]) => value !== undefined)
      const row = given.map(([name, value]) => [columns[name as keyof ProfileChanges], value] as const)
      // With { bio: 'Cook', nameColor: 5 } the row has bio and name_color, and `known` keeps bio
      // alone.
      const known = row.filter(([column]) => !newer.has(column))
      const written = write(Object.fromEntries(row)).catch((error: Refusal) => {
        // A refusal for any other reason is news to the person.
        if (!descend(error) || !known.length) throw error
        // What was dropped isn't reported, but the returned profile shows it, as it comes from the
        // stored row.
        return write(Object.fromEntries(known))
      })
      return profileOf(db, await written)
    },
    // The request leaves only once `then` is called, so this isn't there just to quiet errors.
    touchPresence: () => void db.rpc('touch_presence').then(ignore, ignore),
    inviteCount: async () => Number(await ask('invite_count', 0)),
    async orbitGrants() {
      const ids = await ask<unknown>('orbit_grants_mine', [])
      return Array.isArray(ids) ? ids : []
    },
    inviterPending: async () => (await ask<unknown>('inviter_pending', false)) === true,
    setInviter: async handle => (await call('claim_inviter', { p_handle: handle })) === true,
    // Unlike `setInviter`, gives no verdict: the answer is awaited and dropped, with any error in
    // it.
    claimInviter: async handle => void (await db.rpc('claim_inviter', { p_handle: handle })),
  }
}
