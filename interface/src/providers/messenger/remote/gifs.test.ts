/*
 * Tests the keeping of GIFs from upload to removal, against a test server with real files and
 * links. The first test follows two GIFs, one with a poster and one without; the second breaks the
 * saving on purpose and checks which files remain.
 */
import { expect, it, vi } from 'vitest'
import { twoPeople } from './core/testing'

const here = twoPeople()

const jpeg = new Uint8Array([0xff, 0xd8, 0xff, 0xe0, 1])
/**
 * The numbers are there to be rounded: width 320.4 becomes 320, height 0 is lifted to 1 and 1999.6
 * ms becomes 2000. The text is padded to 64 bytes, hence the size of 64.
 */
const film = (more = {}) => ({
  bytes: new Uint8Array(new TextEncoder().encode('....ftypisom'.padEnd(64, '.'))),
  mime: 'video/mp4',
  uri: 'blob:here',
  width: 320.4,
  height: 0,
  durationMs: 1999.6,
  sound: true,
  ...more,
})

it('a GIF is kept with its poster, plays from its links and goes with its files', async () => {
  const { ann, bob, server } = here
  const plain = await ann.api.addMyGif(film())
  const made = await ann.api.addMyGif(film({ poster: { bytes: jpeg, uri: 'blob:poster' } }))
  expect(made).toMatchObject({ uri: 'blob:here', poster: 'blob:poster', width: 320, height: 1, size: 64 })
  const [first, second] = (await ann.api.myGifs())!
  // Newest first, so the one made last leads.
  expect([first!.id, second!.id, second!.poster]).toEqual([made.id, plain.id, null])
  expect(first).toMatchObject({ durationMs: 2000, sound: true, mime: 'video/mp4' })
  expect((await fetch(first!.poster!)).headers.get('content-type')).toBe('image/jpeg')
  expect(await bob.api.myGifs()).toEqual([])
  await ann.api.removeMyGif(made.id)
  expect((await ann.api.myGifs())!.map(({ id }) => id)).toEqual([plain.id])
  await server.advance(1000)
  // The link was signed for hours, so one second can't have ended it: it fails because the film is
  // gone.
  expect((await fetch(first!.uri)).ok).toBe(false)
})

it('a lost answer costs no GIF its film, a refusal leaves none behind', async () => {
  const { ann, server } = here
  const rpc = ann.db.rpc.bind(ann.db)
  let lose = 1
  vi.spyOn(ann.db, 'rpc').mockImplementation(((name: string, given: object) => {
    const answer = rpc(name, given)
    // Only the first `save_my_gif` loses its answer. Other calls leave the count alone, as the
    // name is checked first.
    if (name !== 'save_my_gif' || lose-- <= 0) return answer
    // The call itself has gone through, so the server has the row while the client hears of a
    // network failure.
    return answer.then(() => ({ data: null, error: { message: 'Failed to fetch' }, status: 0 }))
  }) as never)
  const { id } = await ann.api.addMyGif(film())
  const kept = (await ann.api.myGifs())!.find(gif => gif.id === id)
  expect((await fetch(kept!.uri)).ok).toBe(true)

  const stored = async () => (await ann.db.storage.from('gifs').list(ann.id)).data!.length
  const before = await stored()
  // The film is uploaded before the server refuses its 20 seconds, so an equal count afterwards
  // means it was taken away again.
  await expect(ann.api.addMyGif(film({ durationMs: 20_000 }))).rejects.toMatchObject({ code: 'VE073' })
  expect(await stored()).toBe(before)

  // A missing table gives null, not an empty list.
  server.hide('my_gifs')
  expect(await ann.api.myGifs()).toBeNull()
})
