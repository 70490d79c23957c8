/*
 * Checks stories against a test backend: who sees them and for how long, what happens to the
 * picture when an answer is lost or a story refused, and which pictures may be published. The
 * tests share one server and build on each other: the picture left by the second is used and
 * counted in the third. Rows and files are inspected directly as well as through the api, so that
 * hiding a story on screen alone would not pass.
 */
import { expect, it } from 'vitest'
import { good, until } from '../../../../../server/testing'
import { type RemotePerson, twoPeople } from './core/testing'

const here = twoPeople()

const jpeg = { uri: '', base64: '/9j/4AE=', mime: 'image/jpeg' as const, width: 900, height: 1600 }
const stored = () =>
  here.server.own(query => query("select path from app.stored_files where bucket = 'stories'"))
/** A picture may go while it is being sent, which ends the connection. */
const ended = (url: string) => until(async () => (await fetch(url).catch(() => null))?.status === 404)
/**
 * Reduces each author's entry to name, total, unseen and mine, for comparing in one line.
 */
const seenBy = async ({ api }: RemotePerson) =>
  (await api.listStories()).map(({ displayName, total, unseen, mine }) => [displayName, total, unseen, mine])

it('shows a photo for a day to those the author writes with', async () => {
  const { server, ann, bob, chat } = here
  // Two spaces and 250 letters: trimmed and cut, the caption comes back as 200 letters. The blank
  // one below comes back as undefined.
  const first = await ann.api.addStory(jpeg, `  ${'a'.repeat(250)}`)
  await ann.api.addStory(jpeg, '   ')
  expect(await seenBy(ann)).toEqual([['Ann Lee', 2, 0, true]])
  // An empty chat is no acquaintance, for requests of one's own neither.
  expect([await seenBy(bob), await bob.api.authorStories(ann.id)]).toEqual([[], []])
  // Bob may not see the story yet, so this must leave no trace: it still has 0 views and is unseen
  // once he can.
  await bob.api.seeStory(first)
  expect(await good(bob.db.from('stories').select('id'))).toEqual([])
  const [{ path }] = (await stored()) as [{ path: string }]
  // Knowing the path must not be enough to get a link to the picture.
  const link = await bob.db.storage.from('stories').createSignedUrl(path, 60)
  expect(link.error).not.toBe(null)

  // The first message makes them acquainted, and the stories already there become visible.
  await ann.api.sendMessage(chat, 'Hi')
  expect(await seenBy(bob)).toEqual([['Ann Lee', 2, 2, false]])
  const [story, second] = await bob.api.authorStories(ann.id)
  expect(story).toMatchObject({ id: first, caption: 'a'.repeat(200), seen: false, views: 0, width: 900 })
  expect(second).toMatchObject({ caption: undefined })
  expect((await fetch(story!.url)).headers.get('content-type')).toBe('image/jpeg')
  // Bob looks twice and Ann at her own story, yet just one view is counted.
  for (const person of [bob, bob, ann]) await person.api.seeStory(first)
  expect(await seenBy(bob)).toEqual([['Ann Lee', 2, 1, false]])
  expect(await ann.api.authorStories(ann.id)).toMatchObject([{ views: 1 }, { views: 0 }])

  await good(ann.db.from('blocks').insert({ blocked_id: bob.id }).select('blocked_id'))
  expect(await seenBy(bob)).toEqual([])
  // The block is lifted so that the empty list for Bob at the end is due to the day having passed.
  await ann.db.from('blocks').delete().eq('blocked_id', bob.id)

  await expect(bob.api.removeStory(first)).rejects.toThrow('story_not_removed')
  await ann.api.removeStory(second!.id)
  await ended(second!.url)
  // Removing one story must leave the picture of the other in place.
  expect((await fetch(story!.url)).status).toBe(200)
  await server.advance(24 * 3_600_000)
  expect([await seenBy(ann), await seenBy(bob), await stored()]).toEqual([[], [], []])
  await ended(story!.url)
})

it('keeps the picture unless the story was refused', async () => {
  const { server, ann } = here
  // The story is stored but its answer gets lost, so addStory has to recover the id without
  // deleting the picture.
  server.fail({ on: 'POST /sb/rest/v1/stories', times: 1, loseAnswer: true })
  const id = await ann.api.addStory(jpeg)
  expect(await ann.api.authorStories(ann.id)).toMatchObject([{ id }])
  // 23514 is the Postgres code for a violated check. The refused story's picture is removed, which
  // leaves the one from before.
  await expect(ann.api.addStory({ ...jpeg, width: -1 })).rejects.toMatchObject({ code: '23514' })
  expect(await stored()).toHaveLength(1)
})

it('takes only a picture of the author’s own, once', async () => {
  const { ann, bob } = here
  const store = (path: string, type: string) =>
    bob.db.storage.from('stories').upload(path, new Blob(['x'], { type }))
  // First a folder that belongs to Ann, then Bob's own folder with a type that is no picture.
  expect((await store(`${ann.id}/1.jpg`, 'image/jpeg')).error).not.toBe(null)
  expect((await store(`${bob.id}/1.html`, 'text/html')).error).not.toBe(null)
  const [{ path }] = (await stored()) as [{ path: string }]
  const publish = (storage_path: string) =>
    bob.db.from('stories').insert({ author_id: bob.id, kind: 'photo', storage_path }).select('id')
  // Neither Ann's picture nor a path where nothing is stored can be published by Bob.
  for (const each of [path, `${bob.id}/none.jpg`]) expect((await publish(each)).error).not.toBe(null)
  const own = await bob.api.addStory(jpeg)
  const [mine] = await good(bob.db.from('stories').select('storage_path').eq('id', own))
  // 23505 is the Postgres code for a duplicate: a picture belongs to one story at most.
  expect((await publish(mine!.storage_path)).error).toMatchObject({ code: '23505' })
  // The result isn't checked, because what matters is that a picture in use stays.
  await bob.db.storage.from('stories').remove([mine!.storage_path])
  expect(await bob.api.authorStories(bob.id)).toHaveLength(1)
  // Ann's picture from the test before and Bob's own.
  expect(await stored()).toHaveLength(2)
})
