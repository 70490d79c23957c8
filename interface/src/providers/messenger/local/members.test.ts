// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it } from 'vitest'
import { createLocalApi, type LocalApi } from './api'

let api: LocalApi

/**
 * The same account each time, so that a second start finds what the first one left in
 * localStorage.
 */
const start = () =>
  createLocalApi({ id: 'demo-user', velmoId: 'demo', displayName: 'Me', avatarColor: '#2E9C6B' })
beforeEach(() => {
  api = start()
})
// Emptying localStorage keeps the groups, roles and bans of one test out of the next.
afterEach(() => {
  api.dispose()
  localStorage.clear()
})

const family = 'c-family'
const listed = async (id: string) => (await api.listMembers(id)).map(({ id, role }) => `${role} ${id}`)

it('keeps the owner of the family group, whatever an admin tries', async () => {
  // The list comes sorted by rank, so the places are sure: owner, then me as the admin, then a
  // plain member.
  const [owner, me, daughter] = await api.listMembers(family)
  expect([owner?.role, me?.id]).toEqual(['owner', 'demo-user'])
  const refused: [Promise<unknown>, string][] = [
    [api.removeMember(family, owner!.id), 'owner_stays'],
    [api.banMember(family, owner!.id), 'ban_owner'],
    [api.banMember(family, me!.id), 'ban_self'],
    [api.setMemberRole(family, daughter!.id, 'admin'), 'not_owner'],
    [api.setMemberRights(family, daughter!.id, []), 'not_admin'],
    [api.transferOwnership(family, daughter!.id), 'not_owner'],
  ]
  for (const [asked, word] of refused) await expect(asked).rejects.toThrow(word)
  // Still three members, so none of the refused calls changed anything on its way.
  expect(await api.listMembers(family)).toHaveLength(3)
  await api.removeMember(family, daughter!.id)
  expect(await listed(family)).toEqual([`owner ${owner!.id}`, 'admin demo-user'])
})

it('hands a new group over, also for the next start', async () => {
  const [aigerim, arman] = await api.searchPeople('')
  const { id } = await api.createGroup('Trip', [aigerim!.id])
  expect(await listed(id)).toEqual(['owner demo-user', `member ${aigerim!.id}`])
  // Arman was never added to the group, and ownership goes only to a member.
  await expect(api.transferOwnership(id, arman!.id)).rejects.toThrow('no_subject')
  await expect(api.transferOwnership(id, 'demo-user')).rejects.toThrow('owner_self')
  await api.setMemberRole(id, aigerim!.id, 'admin')
  // Null means that no list of rights was set for this admin, which differs from an empty list.
  expect((await api.listMembers(id))[1]).toMatchObject({ role: 'admin', rights: null })
  await api.setMemberRights(id, aigerim!.id, ['pin'])
  expect((await api.listMembers(id))[1]).toMatchObject({ rights: ['pin'] })
  await api.transferOwnership(id, aigerim!.id)
  // Starting anew shows that the roles were stored and not only held in memory.
  api.dispose()
  api = start()
  expect(await listed(id)).toEqual([`owner ${aigerim!.id}`, 'admin demo-user'])
  // The list with "pin" went away with the handover.
  expect((await api.listMembers(id))[0]).toMatchObject({ rights: null })
})

it('bans by the terms that were given last', async () => {
  const daughter = (await api.listMembers(family))[2]!.id
  await api.banMember(family, daughter, { until: '2999-01-01T00:00:00Z', reason: 'Noise', wipe: true })
  expect(await api.listBans(family)).toMatchObject([{ id: daughter, banReason: 'Noise' }])
  const theirs = (await api.listMessages(family)).filter(({ senderId }) => senderId === daughter)
  // Lines of the system stay in the chat even when they name the banned person as sender.
  expect(theirs.filter(({ system }) => !system)).toEqual([])
  // A second ban without terms doesn't keep the old ones: the end becomes null and the reason
  // empty, and the person is still listed once.
  await api.banMember(family, daughter)
  expect(await api.listBans(family)).toMatchObject([{ bannedUntil: null, banReason: '' }])
  await api.unbanMember(family, daughter)
  expect(await api.listBans(family)).toEqual([])
})
