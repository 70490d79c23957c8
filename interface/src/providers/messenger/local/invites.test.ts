// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createLocalApi, type LocalApi } from './api'

let api: LocalApi
/**
 * Each call builds a new API over the same `localStorage`, so disposing one and calling this again
 * plays the next start.
 */
const start = () =>
  createLocalApi({ id: 'demo-user', velmoId: 'demo', displayName: 'Me', avatarColor: '#2E9C6B' })
beforeEach(() => {
  api = start()
})
afterEach(() => {
  api.dispose()
  localStorage.clear()
})

const mine = 'c-velmo'
const plain = { needsApproval: false }

it('lists the links of the closed channel, and keeps the standing one', async () => {
  const [standing, testers, blog, old] = await api.listInvites(mine)
  expect([standing?.primary, testers?.pending, blog?.usageLimit, old?.uses]).toEqual([true, 2, 100, 9])
  // The revoked link can still be looked up, because one is already a member of its channel.
  expect(await api.peekInvite(old!.token)).toMatchObject({ joined: true, kind: 'channel' })
  await expect(api.revokeInvite(old!.id)).rejects.toThrow('invite_invalid')
  await expect(api.revokeInvite(standing!.id)).rejects.toThrow('primary_invite')
  await expect(api.createInvite(mine, { needsApproval: true, usageLimit: 0 })).rejects.toThrow('bad_limit')
  // Three of the listed links are still usable, so 47 more bring the count to 50 and the next one
  // is refused.
  for (let n = 3; n < 50; n += 1) await api.createInvite(mine, plain)
  await expect(api.createInvite(mine, plain)).rejects.toThrow('too_many_invites')
  const token = await api.resetPrimaryInvite(mine)
  // The new link starts with nobody waiting, since requests belong to the link they came by.
  expect(await api.primaryInvite(mine)).toMatchObject({ token, pending: 0 })
})

it('makes members of those who were let in, also for the next start', async () => {
  const heard = vi.fn()
  const stop = api.watchJoinRequests(mine, heard)
  const [first, second] = await api.listJoinRequests(mine)
  await api.decideJoinRequest(mine, first!.userId, true)
  await expect(api.decideJoinRequest(mine, first!.userId, true)).rejects.toThrow('no_request')
  // One call for two decisions: the refused one announces nothing.
  await expect.poll(() => heard).toHaveBeenCalledOnce()
  stop()
  api.dispose()
  api = start()
  expect((await api.listMembers(mine)).map(({ id }) => id)).toContain(first!.userId)
  // The requests are set up anew at each start, without those who are members by now.
  expect(await api.listJoinRequests(mine)).toMatchObject([{ userId: second!.userId }])
  await api.banMember(mine, first!.userId)
  api.dispose()
  api = start()
  // Whoever was banned doesn't count as waiting, so a single request is left to decide.
  expect(await api.decideAllJoinRequests(mine, false)).toBe(1)
  expect(await api.countJoinRequests(mine)).toBe(0)
})

it('joins from outside by the link, at once or by request', async () => {
  const hike = 'Vyhodnye_v_gorah_subbota'
  const asked = { outcome: 'requested', conversationId: 'c-hike' }
  // Asking twice gives the same answer and adds no second request, so one cancellation is enough
  // to clear it.
  expect([await api.joinByInvite(hike), await api.joinByInvite(hike)]).toEqual([asked, asked])
  expect(await api.peekInvite(hike)).toMatchObject({ requested: true, joined: false })
  await api.cancelJoinRequest('c-hike')
  expect(await api.peekInvite(hike)).toMatchObject({ requested: false })
  const costumes = 'Masterskaya_kostyuma_001'
  expect(await api.joinByInvite(costumes)).toMatchObject({ outcome: 'joined' })
  // The second call finds the chat among one's own and joins nothing.
  expect(await api.joinByInvite(costumes)).toMatchObject({ outcome: 'already' })
  expect((await api.listConversations()).map(({ id }) => id)).toContain('c-cosplay')
})
