/*
 * Tests invite links and requests to join from end to end, with several people on one server. They
 * cover limits under a rush, dead links, guessing, the standing link of a group and the way of a
 * request from asking to its decision. Refusals are compared by their word, which `wordOf` takes
 * from the error. The server and its clock are shared, so each test makes its own group and time
 * moved on in one stays moved on for the next.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import type { InviteSettings } from '@/lib/messenger/areas/invites'
import { good, until } from '../../../../../server/testing'
import { listening, type RemotePerson, type RemoteServer, startRemote } from './core/testing'

let server: RemoteServer
let ann: RemotePerson
let bob: RemotePerson
let eve: RemotePerson
beforeAll(async () => {
  server = await startRemote()
  ;[ann, bob, eve] = await Promise.all([server.join('annie'), server.join('bobby'), server.join('evelyn')])
})
afterAll(() => server.close())

const open: InviteSettings = { needsApproval: false }
/**
 * The spaces and the limit are there to disappear: the link comes back with the title 'Blog' and,
 * as it needs approval, without a limit.
 */
const asking: InviteSettings = { title: ' Blog ', needsApproval: true, usageLimit: 5 }
const HOUR = 3_600_000
const groupOf = async (title: string) => (await ann.api.createGroup(title, [])).id
/**
 * Gives '' for success, so a list of words shows at once who got through.
 */
const wordOf = (asked: Promise<unknown>) =>
  asked.then(
    () => '',
    error => error.message,
  )

it('lets in as many as a link is for, however many press at once', async () => {
  const group = await groupOf('Crowd')
  const token = await ann.api.createInvite(group, { ...open, usageLimit: 10 })
  // Fifty press a link meant for ten, all at once: ten get '' and forty 'invite_full'. A count
  // that was read first and raised later would let more in.
  const crowd = await Promise.all(Array.from({ length: 50 }, (_, n) => server.join(`crowd_${n}`)))
  const words = await Promise.all(crowd.map(({ api }) => wordOf(api.joinByInvite(token))))
  expect(words.filter(word => word === 'invite_full')).toHaveLength(40)
  expect(words.filter(word => !word)).toHaveLength(10)
  // The ten and ann, who made the group.
  expect(await ann.api.listMembers(group)).toHaveLength(11)
  expect((await ann.api.listInvites(group))[0]).toMatchObject({ uses: 10, usageLimit: 10 })
  const lines = await good(ann.db.from('messages').select('sender_id').eq('conversation_id', group))
  // Everyone who got in has a line in the group under their own name, and nobody who was turned
  // away has one.
  expect(new Set(lines.map(({ sender_id }) => sender_id)).size).toBe(10)
})

it('refuses each dead link with its own word, but leads members on', async () => {
  const group = await groupOf('Doors')
  // `late` will run out with the clock, `full` is used up by eve and `gone` is revoked.
  const [late, full, gone] = await Promise.all([
    ann.api.createInvite(group, { ...open, expiresAt: await server.inTime(HOUR) }),
    ann.api.createInvite(group, { ...open, usageLimit: 1 }),
    ann.api.createInvite(group, open),
  ])
  const idOf = async (token: string) => (await ann.api.listInvites(group)).find(each => each.token === token)!
  await ann.api.revokeInvite((await idOf(gone)).id)
  expect(await eve.api.joinByInvite(full)).toEqual({ outcome: 'joined', conversationId: group })
  await server.advance(HOUR)
  // The last two were never made. They get the same word as the revoked one, so the answer doesn't
  // tell which links once existed.
  for (const [token, word] of [
    [late, 'invite_expired'],
    [full, 'invite_full'],
    [gone, 'invite_invalid'],
    ['x'.repeat(24), 'invite_invalid'],
    ['short', 'invite_invalid'],
  ] as const) {
    // The expected word stands on both sides to show in a failure which link it was.
    expect([word, await wordOf(bob.api.joinByInvite(token))]).toEqual([word, word])
    expect(await bob.api.peekInvite(token)).toBeNull()
  }
  // Eve came in by `full`, so for her even a revoked link shows the group and an expired one says
  // 'already'.
  expect(await eve.api.peekInvite(gone)).toMatchObject({ title: 'Doors', joined: true, kind: 'group' })
  expect(await eve.api.joinByInvite(late)).toMatchObject({ outcome: 'already' })

  // An end that has passed may stay as it is.
  const { id, expiresAt } = await idOf(late)
  await ann.api.updateInvite(id, { title: 'Old', needsApproval: false, expiresAt })
  expect(await idOf(late)).toMatchObject({ title: 'Old', expiresAt })
  // Also in the past, but not the end the link already had, so it is refused.
  expect(await wordOf(ann.api.updateInvite(id, { ...open, expiresAt: await server.inTime(-1) }))).toBe(
    'bad_expiry',
  )
  expect(await wordOf(ann.api.createInvite(group, { ...open, usageLimit: 100_001 }))).toBe('bad_limit')
})

it('finds no right link either for whoever has tried sixty wrong ones, and counts no right one', async () => {
  const { token } = await ann.api.primaryInvite(await groupOf('Guessed'))
  const mallory = await server.join('mallory')
  const peeked = () => mallory.api.peekInvite(token)
  // Padded to 24 characters: `guess(7)` is 23 dashes and a 7. A text without the form of a token
  // would be turned down before it reached the server and wouldn't count.
  const guess = (n: number) => `${n}`.padStart(24, '-')
  // Numbers 0 to 58 make 59 wrong tries, one short of the limit.
  for (let n = 0; n < 59; n++) expect(await mallory.api.peekInvite(guess(n))).toBeNull()
  // Had these two right ones counted, the limit would be passed here already.
  expect([await peeked(), await peeked()]).toMatchObject([{ title: 'Guessed' }, { title: 'Guessed' }])
  // The sixtieth wrong try comes through joining, which shows that peeking and joining share one
  // count.
  expect(await wordOf(mallory.api.joinByInvite(guess(60)))).toBe('invite_invalid')
  expect([await wordOf(peeked()), await wordOf(mallory.api.joinByInvite(token))]).toEqual(['VE030', 'VE030'])
  // The count belongs to the person, not to the link: bob gets in while mallory is held off.
  expect(await bob.api.joinByInvite(token)).toMatchObject({ outcome: 'joined' })
  await server.advance(10 * 60_000)
  expect(await peeked()).toMatchObject({ title: 'Guessed' })
})

it('keeps the standing link when whoever asked for it first no longer runs the place', async () => {
  const group = await groupOf('Heirs')
  // Bob has to be a member before he can be given a role, and needs the 'invite' right to ask for
  // the standing link.
  await bob.api.joinByInvite(await ann.api.createInvite(group, open))
  await ann.api.setMemberRole(group, bob.id, 'admin')
  await ann.api.setMemberRights(group, bob.id, ['invite'])
  const { token } = await bob.api.primaryInvite(group)
  await ann.api.removeMember(group, bob.id)
  expect(await eve.api.joinByInvite(token)).toMatchObject({ outcome: 'joined' })
  // The link outlives its first asker, who is no longer named.
  expect((await ann.api.listInvites(group))[0]).toMatchObject({ token, creatorName: '' })
})

it('resets the standing link, which can’t be revoked', async () => {
  const group = await groupOf('Reset')
  const first = await ann.api.primaryInvite(group)
  // Asking again makes no second link.
  expect(await ann.api.primaryInvite(group)).toEqual(first)
  expect(await wordOf(ann.api.revokeInvite(first.id))).toBe('primary_invite')
  // Of these settings only the approval takes hold on a standing link. The list below shows no
  // title and no limit, and that the approval passes on to the link that replaces it.
  await ann.api.updateInvite(first.id, { title: 'No', needsApproval: true, usageLimit: 3 })
  const token = await ann.api.resetPrimaryInvite(group)
  expect(await ann.api.listInvites(group)).toMatchObject([
    { token, primary: true, needsApproval: true, title: '', usageLimit: null, revokedAt: null },
    { token: first.token, revokedAt: expect.any(String) },
  ])
  expect(await bob.api.peekInvite(first.token)).toBeNull()
  const { id } = await ann.api.primaryInvite(group)
  const refused = [
    bob.api.primaryInvite(group),
    bob.api.resetPrimaryInvite(group),
    bob.api.createInvite(group, open),
    bob.api.updateInvite(id, open),
    bob.api.decideAllJoinRequests(group, true),
  ]
  // Bob isn't in the group yet, and all five attempts end with the same word.
  expect(await Promise.all(refused.map(wordOf))).toEqual(Array(5).fill('not_admin'))
  // Listing doesn't refuse him, it just shows nothing.
  expect(await bob.api.listInvites(group)).toEqual([])

  // Whoever closes a group without the right to invite gets no key to it.
  await ann.api.updateInvite(id, open)
  // With the approval just switched off he gets in at once; otherwise this would only leave a
  // request.
  await bob.api.joinByInvite(token)
  await ann.api.setMemberRole(group, bob.id, 'admin')
  await ann.api.setMemberRights(group, bob.id, ['info'])
  // Both calls close the group, but only ann, who may invite, is handed the token.
  expect(await bob.api.setConversationPrivacy(group, false)).toBe('')
  expect(await ann.api.setConversationPrivacy(group, false)).toBe(token)
})

it('lets nobody past the approval of the first link by the group’s address', async () => {
  const group = await groupOf('Porch')
  await ann.api.setConversationPrivacy(group, true, 'the_porch')
  // Eve comes in by the address while the first link still lets everyone in.
  expect(await eve.api.subscribeChannel('the_porch')).toBe(group)
  const { id } = await ann.api.primaryInvite(group)
  await ann.api.updateInvite(id, asking)
  // Once that link asks for approval the address no longer lets newcomers in, while eve, already a
  // member, is still led to the group.
  expect(await wordOf(bob.api.subscribeChannel('the_porch'))).toBe('approval_required')
  expect(await eve.api.subscribeChannel('the_porch')).toBe(group)
  expect(await ann.api.listMembers(group)).toHaveLength(2)
})

it('shows a request to those who decide and its end to whoever asked', async () => {
  const group = await groupOf('Asking')
  const token = await ann.api.createInvite(group, asking)
  expect((await ann.api.listInvites(group))[0]).toMatchObject({ title: 'Blog', usageLimit: null })
  const told = { ann: vi.fn(), bob: vi.fn() }
  const stops = [ann.api.watchJoinRequests(group, told.ann), bob.api.watchJoinRequests(group, told.bob)]
  // Without this wait the request could be made before the channels are open, and the listeners
  // would miss it.
  await listening(ann, bob)

  const ask = () => bob.api.joinByInvite(token)
  // Asking twice gives the same answer and leaves one request, as the list below shows.
  expect([await ask(), await ask()]).toEqual(Array(2).fill({ outcome: 'requested', conversationId: group }))
  await until(() => told.ann.mock.calls.length > 0)
  expect(await ann.api.listJoinRequests(group)).toMatchObject([{ userId: bob.id, viaTitle: 'Blog' }])
  // Whoever may not decide sees a count of 0 and an empty list, not a refusal.
  expect([await ann.api.countJoinRequests(group), await eve.api.countJoinRequests(group)]).toEqual([1, 0])
  expect(await eve.api.listJoinRequests(group)).toEqual([])

  await bob.api.cancelJoinRequest(group)
  // Taking a request back means a short wait before the next: five minutes later it goes through.
  expect(await wordOf(ask())).toBe('request_too_soon')
  await server.advance(5 * 60_000)
  await ask()
  await ann.api.decideJoinRequest(group, bob.id, false)
  // Being turned down means a longer wait, which is over after a day.
  expect(await wordOf(ask())).toBe('request_cooldown')
  // The request has already been decided, so there is nothing left to approve.
  expect(await wordOf(ann.api.decideJoinRequest(group, bob.id, true))).toBe('no_request')
  await server.advance(24 * HOUR)
  await ask()
  // Clears what bob heard earlier, or the wait below would be over before the approval reached
  // him.
  told.bob.mockClear()
  expect(await ann.api.decideAllJoinRequests(group, true)).toBe(1)
  await until(() => told.bob.mock.calls.length > 0)
  expect(await bob.api.peekInvite(token)).toMatchObject({ joined: true, requested: false })
  expect((await ann.api.listInvites(group))[0]).toMatchObject({ uses: 1, pending: 0 })
  for (const stop of stops) stop()

  // A ban ends what waits, and says so at the door.
  await eve.api.joinByInvite(token)
  // This link needs approval, so eve is still waiting when the ban comes.
  await ann.api.banMember(group, eve.id, { until: null, reason: 'Noise' })
  expect(await ann.api.listJoinRequests(group)).toEqual([])
  expect(await wordOf(eve.api.joinByInvite(token))).toBe('banned_here')
})
