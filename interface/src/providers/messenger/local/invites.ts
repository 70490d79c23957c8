/*
 * Manages invite links and join requests for the chats of the demo. Links come from the shared
 * services, while requests live in a local list that begins with the same people at each start,
 * minus those already members. Joining by a link either adds `ME` at once or puts a request in
 * that list, depending on the link. Admins decide requests through `decide`, which removes them,
 * admits the approved, saves and then tells the watchers. What is waiting is worked out on each
 * read, so bans take effect without touching the list.
 */
import { createEmitter } from '@/lib/emitter'
import { TOKEN_RULE } from '@/lib/links/invite'
import type { Invite, InviteSettings, InvitesApi, JoinRequest } from '@/lib/messenger/areas/invites'
import { serverNow } from '@/lib/server-time'
import { cutText } from '@/lib/text/cut'
import {
  addInvite,
  type DemoInvite,
  ensurePrimary,
  invitesOf,
  standingInvite,
  TESTERS,
} from './core/primary-invite'
import { ME } from './core/records'
import { minutesAgo } from './core/seed'
import { type DemoServices, isoOf } from './core/services'

type DemoRequest = JoinRequest & { conversationId: string; inviteId: string | null }

const TITLE_LENGTH = 32
const MOST = 50

/**
 * No time means never past, and the exact moment of expiry already counts as past.
 */
const isPast = (time: string | null | undefined) => Boolean(time) && Date.parse(time!) <= serverNow()
/**
 * With a limit of 100, the link still works at 99 uses and is full at 100; null means no limit.
 */
const isFull = ({ usageLimit, uses }: DemoInvite) => usageLimit !== null && uses >= usageLimit
const isUsable = (invite: DemoInvite) => !invite.revokedAt && !isPast(invite.expiresAt) && !isFull(invite)

function check({ expiresAt, usageLimit }: InviteSettings, before?: DemoInvite) {
  // An expiry that has passed is accepted only if it is the one the link already has, so an
  // expired link can still get a new title.
  if (isPast(expiresAt) && expiresAt !== before?.expiresAt) throw new Error('bad_expiry')
  // The range is tested in the negative so that NaN, which fails every comparison, is refused too.
  // Null and undefined pass as no limit.
  if (typeof usageLimit === 'number' && !(usageLimit >= 1 && usageLimit <= 100_000))
    throw new Error('bad_limit')
}

/**
 * Brings settings to the form links are stored in. A limit is dropped when approval is needed,
 * since an admin then decides on each person; `check` has still judged it before.
 */
const settled = ({ title = '', needsApproval, expiresAt = null, usageLimit = null }: InviteSettings) => ({
  title: cutText(title.trim(), 0, TITLE_LENGTH),
  needsApproval,
  expiresAt,
  usageLimit: needsApproval ? null : usageLimit,
})

/**
 * Shared by the first requests. The `inviteId` ties them to the testers' link, which is how they
 * show up in its pending count.
 */
const asker = {
  avatarUrl: undefined,
  decoration: null,
  conversationId: 'c-velmo',
  inviteId: `inv-${TESTERS}`,
}

const firstRequests = (viaTitle: string): DemoRequest[] => [
  {
    ...asker,
    userId: 'p-saule',
    velmoId: 'saule_n',
    displayName: 'Сауле Нурланова',
    avatarColor: '#4F8FD9',
    bio: 'Снимаю город до восьми утра',
    requestedAt: minutesAgo(25),
    viaTitle,
  },
  {
    ...asker,
    userId: 'p-ruslan',
    velmoId: 'ruslan_a',
    displayName: 'Руслан Ахметов',
    avatarColor: '#8A6FD1',
    requestedAt: minutesAgo(140),
    viaTitle,
  },
]

/** Links to the groups and channels of the demo, and who waits to be let in. */
export function invites(services: DemoServices): InvitesApi {
  const { profile, state, outside, persist, personOf, titleOf, conversationOf, isAdmin, adminConversation } =
    services
  const links = invitesOf(services)
  const changed = createEmitter<string>()
  const viaTitle = links.find(({ token }) => token === TESTERS)?.title ?? ''
  // People admitted before an earlier restart are in `memberIds` by now, so they don't ask again.
  let requests = firstRequests(viaTitle).filter(
    ({ conversationId, userId }) => !conversationOf(conversationId)?.memberIds.includes(userId),
  )

  // Whoever is kept out waits no longer.
  const waiting = () =>
    requests.filter(each => !conversationOf(each.conversationId)?.bans?.includes(each.userId))
  const requestsTo = (id: string) => waiting().filter(({ conversationId }) => conversationId === id)
  // `pending` is counted afresh at each call and never stored with the link. The conversation's id
  // is left out.
  const viewOf = ({ conversationId: _, ...invite }: DemoInvite): Invite => ({
    ...invite,
    pending: waiting().filter(({ inviteId }) => inviteId === invite.id).length,
  })

  /** Refuses links that are no more, and whoever doesn't run the place. */
  function inviteToChange(id: string): DemoInvite {
    const invite = links.find(each => each.id === id)
    if (!invite || invite.revokedAt) throw new Error('invite_invalid')
    // Called for its refusal only; the conversation it returns isn't needed.
    adminConversation(invite.conversationId)
    return invite
  }

  // Lets one person in. The fields that belong to the request are taken off, so only the person's
  // own facts reach `state.people`.
  function admit({ conversationId, inviteId, requestedAt: _, viaTitle: _title, ...person }: DemoRequest) {
    const { userId: id, ...known } = person
    const conversation = adminConversation(conversationId)
    // Members are stored as ids, so someone not yet known must be added for their name to be found
    // later.
    if (id !== ME && !personOf(id)) state.people.push({ id, ...known })
    if (!conversation.memberIds.includes(id)) conversation.memberIds.push(id)
    const invite = links.find(each => each.id === inviteId)
    // A link with approval counts a use here, on admission, and not when the person asks.
    if (invite) invite.uses += 1
  }

  // `decided` must not be empty, as its first entry names the chat to announce, and all entries
  // must belong to that chat. They are matched by identity, so pass the objects from `requestsTo`,
  // not copies. The event comes last, when lists and members are already up to date.
  function decide(decided: readonly DemoRequest[], approve: boolean) {
    requests = requests.filter(request => !decided.includes(request))
    if (approve) decided.forEach(admit)
    persist()
    changed.emit(decided[0]!.conversationId)
  }

  return {
    primaryInvite: async id => viewOf(ensurePrimary(services, adminConversation(id))),
    async resetPrimaryInvite(id) {
      adminConversation(id)
      const old = standingInvite(services, id)
      // The old link stays in the list as revoked, and the new one takes over whether approval is
      // needed.
      if (old) old.revokedAt = isoOf(Date.now())
      const needsApproval = old?.needsApproval ?? false
      return addInvite(services, { conversationId: id, primary: true, needsApproval }).token
    },
    async listInvites(id) {
      if (!isAdmin(conversationOf(id))) return []
      // Standing link 0, other live links 1, revoked standing ones 2, other revoked ones 3. Within
      // a rank the newest comes first.
      const rank = ({ revokedAt, primary }: DemoInvite) => (revokedAt ? 2 : 0) + (primary ? 0 : 1)
      return links
        .filter(({ conversationId }) => conversationId === id)
        .sort((a, b) => rank(a) - rank(b) || b.createdAt.localeCompare(a.createdAt))
        .map(viewOf)
    },
    async createInvite(id, settings) {
      adminConversation(id)
      check(settings)
      // Revoked, expired and full links don't count towards the limit, so only usable ones hold a
      // place.
      const usable = links.filter(invite => invite.conversationId === id && isUsable(invite))
      if (usable.length >= MOST) throw new Error('too_many_invites')
      return addInvite(services, { conversationId: id, ...settled(settings) }).token
    },
    async updateInvite(id, settings) {
      const invite = inviteToChange(id)
      // The standing link takes over the approval setting alone; title, expiry and limit are
      // passed over without an error.
      if (invite.primary) {
        invite.needsApproval = settings.needsApproval
        return
      }
      check(settings, invite)
      Object.assign(invite, settled(settings))
    },
    async revokeInvite(id) {
      const invite = inviteToChange(id)
      if (invite.primary) throw new Error('primary_invite')
      invite.revokedAt = isoOf(Date.now())
    },
    async peekInvite(typed) {
      const token = typed.trim()
      const invite = TOKEN_RULE.test(token) ? links.find(each => each.token === token) : undefined
      if (!invite) return null
      const { conversationId: id, needsApproval } = invite
      // One's own chats come first, then the places one hasn't joined.
      const conversation = conversationOf(id) ?? outside.find(each => each.id === id)
      const joined = conversation?.memberIds.includes(ME) === true
      // A member may look up a revoked, expired or full link; for anyone else it gives null, just
      // like an unknown one.
      if (!conversation || !(joined || isUsable(invite))) return null
      return {
        conversationId: id,
        kind: conversation.kind === 'group' ? 'group' : 'channel',
        title: titleOf(conversation),
        description: conversation.description ?? '',
        subscribers: conversation.memberIds.length,
        adult: conversation.adult ?? false,
        needsApproval,
        joined,
        requested: requestsTo(id).some(({ userId }) => userId === ME),
      }
    },
    async joinByInvite(typed) {
      const invite = links.find(({ token }) => token === typed.trim())
      if (!invite) throw new Error('invite_invalid')
      const { id: inviteId, conversationId, title } = invite
      // Comes before the checks of the link, so a member gets 'already' even from one that is
      // revoked or full.
      if (conversationOf(conversationId)) return { outcome: 'already', conversationId }
      const conversation = outside.find(({ id }) => id === conversationId)
      // From here each reason has its own error, unlike in `peekInvite`. Revoked is tested before
      // expired, and expired before full.
      if (!conversation || invite.revokedAt) throw new Error('invite_invalid')
      if (isPast(invite.expiresAt)) throw new Error('invite_expired')
      if (isFull(invite)) throw new Error('invite_full')
      if (invite.needsApproval) {
        // A repeated request is answered like the first, without adding another or telling the
        // watchers.
        if (requestsTo(conversationId).some(({ userId }) => userId === ME))
          return { outcome: 'requested', conversationId }
        const { velmoId, displayName, avatarColor, avatarUrl, decoration = null, bio } = profile
        const me = { userId: ME, velmoId, displayName, avatarColor, avatarUrl, decoration, bio }
        const request = { ...me, requestedAt: isoOf(Date.now()), viaTitle: title, conversationId, inviteId }
        requests = [request, ...requests]
        changed.emit(conversationId)
        return { outcome: 'requested', conversationId }
      }
      const now = isoOf(Date.now())
      // Taking `ME` out before adding it at the end keeps the id from appearing twice.
      const memberIds = [...conversation.memberIds.filter(id => id !== ME), ME]
      // A copy goes into one's own chats with its own member list, so the entry in `outside` keeps
      // its members as they were. From then on `conversationOf` can find the chat and a second try
      // gives 'already'.
      state.conversations.push({ ...conversation, memberIds, readAt: now, updatedAt: now })
      invite.uses += 1
      persist()
      return { outcome: 'joined', conversationId }
    },
    async cancelJoinRequest(id) {
      const mine = requestsTo(id).find(({ userId }) => userId === ME)
      if (!mine) return
      requests = requests.filter(request => request !== mine)
      changed.emit(id)
    },
    async listJoinRequests(id) {
      if (!isAdmin(conversationOf(id))) return []
      // `requestsTo` returns a new array, so sorting it leaves `requests` in order. The ids of
      // chat and link are for use in here and are taken off.
      return requestsTo(id)
        .sort((a, b) => b.requestedAt.localeCompare(a.requestedAt))
        .map(({ conversationId: _, inviteId: _invite, ...request }) => request)
    },
    async decideJoinRequest(id, userId, approve) {
      adminConversation(id)
      // Banned people are already left out, so deciding on one fails like a request that doesn't
      // exist.
      const request = requestsTo(id).find(each => each.userId === userId)
      if (!request) throw new Error('no_request')
      decide([request], approve)
    },
    async decideAllJoinRequests(id, approve) {
      adminConversation(id)
      const all = requestsTo(id)
      // `decide` needs at least one request; with none, nothing is saved or announced and the
      // answer is 0.
      if (all.length) decide(all, approve)
      return all.length
    },
    // Whoever isn't an admin gets 0 instead of an error, in line with the empty lists above.
    countJoinRequests: async id => (isAdmin(conversationOf(id)) ? requestsTo(id).length : 0),
    watchJoinRequests: (id, listener) =>
      changed.on(conversationId => {
        if (conversationId === id) listener()
      }),
  }
}
