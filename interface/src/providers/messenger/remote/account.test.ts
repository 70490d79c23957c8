/*
 * Runs the account calls of two signed-in people against a test server and checks both what they
 * are told and what is left in storage. Each test takes `ann`, and `bob` where somebody else has
 * to look on, from one shared `here`, so sessions, hidden functions and profile changes carry over
 * into later tests. Where an older backend or a lost answer is meant, the server is told to hide
 * or fail something first, and the same calls are then made again.
 */
import { expect, it } from 'vitest'
import type { PhotoToSend } from '@/lib/messenger/records/outgoing'
import { twoPeople } from './core/testing'

const here = twoPeople()

const photo: PhotoToSend = { uri: '', base64: btoa('\xff\xd8\xff\xe0\x01'), mime: 'image/jpeg' }
/**
 * The length isn't whole on purpose: 1500.4 goes in and the gallery below must answer 1500.
 */
const film = { uri: '', mime: 'video/mp4', durationMs: 1500.4, file: new Blob(['\0\0\0\x18ftypmp42 film']) }

/**
 * Reads the stored paths past the api, so files that no gallery row names any more are counted
 * too. The slash before the wildcard keeps out folders that merely begin with the same id.
 */
const filesOf = (owner: string) =>
  here.server.own(async query => {
    const rows = await query("select path from app.stored_files where path like $1 || '/%'", [owner])
    return rows.map(({ path }) => path as string)
  })

it('keeps a gallery whose first picture everybody sees', async () => {
  const { ann, bob } = here
  const first = await ann.api.addAvatar('me', photo)
  const second = await ann.api.addAvatar('me', photo, film)
  const gallery = () => bob.api.listAvatars({ person: ann.id })
  // The newest picture comes first and is the main one without being asked. Its film shares its
  // path but for the ending.
  expect(await gallery()).toMatchObject([
    { url: second, main: true, durationMs: 1500, videoUrl: second.replace(/jpg$/, 'mp4') },
    { url: first, main: false, durationMs: null, videoUrl: null },
  ])
  expect((await bob.api.getPerson(ann.id))!.avatarUrl).toBe(second)

  const [newest, oldest] = await gallery()
  expect(await ann.api.setMainAvatar('me', oldest!.id)).toBe(first)
  // Bob says 'me' but names a picture of Ann's. Only the id travels to the server, so the refusal
  // has to come from whose picture it is.
  await expect(bob.api.removeAvatar('me', oldest!.id)).rejects.toThrow('avatar_not_allowed')
  // Taking away the main picture makes the remaining one main, and its address is the answer. With
  // none left the answer is null.
  expect(await ann.api.removeAvatar('me', oldest!.id)).toBe(second)
  expect(await ann.api.removeAvatar('me', newest!.id)).toBeNull()
  expect([await gallery(), await filesOf(ann.id)]).toEqual([[], []])
})

it('keeps a picture when only the answer was lost, and drops the files of a refused one', async () => {
  const { server, ann } = here
  const { id: group } = await ann.api.createGroup('Walkers', [])
  // The row is written though the caller hears of a failure. The upload must then be found in the
  // gallery and kept, not cleaned up.
  server.fail({ on: 'rpc/avatar_add', times: 1, loseAnswer: true })
  const url = await ann.api.addAvatar(group, photo)
  expect(await ann.api.listAvatars({ conversation: group })).toMatchObject([{ url, main: true }])
  await server.limit('avatars', 1)
  // The file is uploaded before the server refuses it, so the count of one below proves that it
  // was removed again.
  await expect(ann.api.addAvatar(group, photo)).rejects.toThrow('too_many_avatars')
  expect(await filesOf(`c/${group}`)).toHaveLength(1)
})

it('gives an older backend one picture, and no film', async () => {
  const { server, ann } = here
  // The old way writes `avatar_path` straight into the table, which needs a policy and a grant on
  // that column.
  await server.own(query =>
    query(`create policy picture on conversations for update using (true);
      grant update (avatar_path) on conversations to authenticated`),
  )
  const { id: group } = await ann.api.createGroup('Readers', [])
  server.hide('avatar_add()', 'avatar_list()')
  await ann.api.setAvatar(group, photo)
  const url = await ann.api.setAvatar(group, photo)
  expect((await ann.api.getConversation(group))!.avatarUrl).toBe(url)
  // The former picture is removed without anybody waiting for it, hence the poll.
  await expect.poll(() => filesOf(`c/${group}`)).toHaveLength(1)
  await expect(ann.api.addAvatar(group, photo, film)).rejects.toThrow('not_ready')
  expect(await filesOf(`c/${group}`)).toHaveLength(1)
})

it('writes what an older backend knows of a profile, and hides no refusal', async () => {
  const { server, ann } = here
  const changes = { displayName: 'Ann', bio: 'Baker', nameColor: 3 }
  expect(await ann.api.updateProfile(changes)).toMatchObject(changes)
  await expect(ann.api.updateProfile({ bio: 'Queen', decoration: 'crown' })).rejects.toThrow(
    'reward_orbit_locked',
  )
  server.hide('name_color of profiles')
  expect(await ann.api.updateProfile({ bio: 'Cook', nameColor: 5 })).toMatchObject({ bio: 'Cook' })
  // With the colour alone nothing is left for a second try, so the first refusal comes through.
  await expect(ann.api.updateProfile({ nameColor: 5 })).rejects.toMatchObject({ code: 'PGRST204' })
  // The first code leads to a second write without the links, the other one reaches the caller.
  for (const [code, bio] of [
    ['42501', 'Baker'],
    ['57014', null],
  ]) {
    const json = { code, message: 'no' }
    server.fail({ on: 'PATCH .*profiles', times: 1, answer: { status: 400, json } })
    const answer = ann.api.updateProfile({ bio: 'Baker', links: ['a.example'] }).catch(error => error)
    expect(await answer).toMatchObject(bio ? { bio, links: [] } : { code })
  }
})

it('signs out other devices, but not this one', async () => {
  const { server, ann } = here
  await server.signIn('annie')
  const devices = await ann.api.listDevices()
  expect(devices.map(({ current }) => current)).toEqual([true, false])
  await expect(ann.api.revokeDevice(devices[0]!.id)).rejects.toThrow('session_is_current')
  await ann.api.revokeDevice(devices[1]!.id)
  expect(await ann.api.listDevices()).toHaveLength(1)
})

it('counts who came through me, once each and in their first days', async () => {
  const { server, ann, bob } = here
  expect(await bob.api.inviterPending()).toBe(true)
  expect([await bob.api.setInviter('bobby'), await bob.api.setInviter('nobody')]).toEqual([false, false])
  // Space, @ and capital are forgiven. The second claim answers false, and the count stays at one.
  expect([await bob.api.setInviter(' @Annie'), await bob.api.setInviter('annie')]).toEqual([true, false])
  expect([await ann.api.inviteCount(), await bob.api.inviterPending()]).toEqual([1, false])
  await server.own(query => query("insert into app.orbit_grants values ($1, 'builder')", [ann.id]))
  expect(await ann.api.orbitGrants()).toEqual(['builder'])
  expect(await ann.api.updateProfile({ decoration: 'builder' })).toMatchObject({ decoration: 'builder' })
  // Ann never named anybody, but after eight days she is no longer asked and can't name one.
  await server.advance(8 * 86_400_000)
  expect([await ann.api.inviterPending(), await ann.api.setInviter('bobby')]).toEqual([false, false])
})
