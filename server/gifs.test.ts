/*
 * Checks the keeping of GIFs and the search for them against a running test server. To keep one, a
 * person uploads a film, and here a poster beside it, into a folder named after their own id, and
 * then saves a row under the same id; the save is refused while the film is missing. Signed links
 * serve as the probe for whether a file can be reached. The tests share the server, its clock and
 * its limits, so a changed limit is put back.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Somebody, startTestServer, type TestServer, word } from './testing'

let server: TestServer
let ann: Somebody
let bob: Somebody
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob] = await Promise.all([server.join('annie'), server.join('bobby')])
})
afterAll(() => server.close())

/**
 * Latin-1 makes one byte of each character, so `size` is the file's exact length as long as it is
 * at least the 12 of the beginning.
 */
const film = (size = 64) => new Uint8Array(Buffer.from('....ftypisom'.padEnd(size, '.'), 'latin1'))
const jpeg = new Uint8Array([0xff, 0xd8, 0xff, 0xe0, 1])
const bucket = ({ db }: Somebody) => db.storage.from('gifs')
/**
 * Gives the error's message, or undefined when the upload went through; it does not throw on a
 * refusal.
 */
const store = async (person: Somebody, path: string, bytes = film()) =>
  (await bucket(person).upload(path, bytes, { contentType: 'video/mp4' })).error?.message
/**
 * `more` is spread last and so overrides the defaults. The default duration is the longest
 * accepted: one millisecond more is refused below.
 */
const save = ({ db }: Somebody, p_id: string, more = {}) =>
  word(
    db.rpc('save_my_gif', {
      p_id,
      p_width: 4,
      p_height: 3,
      p_duration_ms: 15_500,
      p_sound: true,
      ...more,
    }),
  )
const kept = async ({ db }: Somebody) => (await db.from('my_gifs').select('*')).data!
const link = async (person: Somebody, path: string) =>
  (await bucket(person).createSignedUrl(path, 60)).data?.signedUrl

async function keep(person: Somebody) {
  const id: string = crypto.randomUUID()
  expect(await store(person, `${person.id}/${id}`)).toBeUndefined()
  expect(await store(person, `${person.id}/${id}.jpg`, jpeg)).toBeUndefined()
  expect(await save(person, id)).toBeNull()
  return id
}

test('a kept GIF is its owner’s alone, and its files go with it', async () => {
  const id = await keep(ann)
  // Again, after a lost answer.
  expect(await save(ann, id)).toBeNull()
  // `save` sent neither the size nor whether there is a poster: 64 is the length of `film()`, and
  // the poster is the `.jpg` uploaded beside it.
  expect(await kept(ann)).toMatchObject([
    { id, mime: 'video/mp4', size_bytes: 64, has_sound: true, has_poster: true },
  ])
  const path = `${ann.id}/${id}`
  expect(await kept(bob)).toEqual([])
  expect(await link(bob, path)).toBeUndefined()
  // The answers of these three attempts are not looked at. That the film still loads afterwards
  // shows that none of them removed it, not even its owner's.
  await bob.db.from('my_gifs').delete().eq('id', id)
  await bucket(bob).remove([path])
  await bucket(ann).remove([path])
  const address = (await link(ann, path))!
  expect((await fetch(address)).headers.get('content-type')).toBe('video/mp4')
  await ann.db.from('my_gifs').delete().eq('id', id)
  // Deleting the row was enough to take both files along.
  expect([await link(ann, path), await link(ann, `${path}.jpg`)]).toEqual([undefined, undefined])
})

test('only short films of one’s own are kept, and only so many', async () => {
  const id = crypto.randomUUID()
  const path = `${ann.id}/${id}`
  for (const [place, bytes] of [
    [`${bob.id}/${id}`, film()],
    [path, jpeg],
    [`${path}.jpg`, film()],
    [path, film(8_388_609)],
    [`${ann.id}/film`, film()],
  ] as const)
    expect(await store(ann, place, bytes)).toBeDefined()
  // All uploads above were refused, so there is still no film under this id.
  expect(await save(ann, id)).toBe('VE073')
  await store(ann, path)
  // Now the film is there, and the duration alone is wrong.
  expect(await save(ann, id, { p_duration_ms: 15_501 })).toBe('VE073')
  expect(await save(bob, id)).toBe('VE073')
  // The limit comes last, when the save would otherwise succeed, and is restored for the next
  // tests.
  await server.limit('gifs', 0)
  expect(await save(ann, id)).toBe('VE072')
  await server.limit('gifs', 200)
})

test('GIF files that nothing uses go after a day', async () => {
  const [used, unused] = [await keep(ann), crypto.randomUUID()]
  await store(ann, `${ann.id}/${unused}`)
  // 87,000,000 ms are 24 hours and 10 minutes, just over the day.
  await server.advance(87_000_000)
  expect(await link(ann, `${ann.id}/${used}`)).toBeDefined()
  expect(await link(ann, `${ann.id}/${unused}`)).toBeUndefined()
})

test('GIFs are found by words of both languages, page by page, and can be loaded', async () => {
  const find = async (asked: string) => (await fetch(`${server.url}/sticker-tools/gifs?${asked}`)).json()
  const all = await find('q=&offset=0&lang=en')
  expect([all.items.length, all.next]).toEqual([24, 24])
  expect((await find('q=&offset=24&lang=en')).next).toBeNull()
  // The two spaces between the words are deliberate: they must not keep the title from being
  // found.
  const [inRussian] = (await find(`q=${encodeURIComponent('Лунная  поход')}&lang=ru`)).items
  const [moonwalk] = (await find('q=moonwalk&lang=en')).items
  expect([inRussian.title, moonwalk.title]).toEqual(['Лунная походка', 'Moonwalk'])
  expect((await find('q=qwertz')).items).toEqual([])
  for (const [address, type] of [
    [moonwalk.preview, 'image/webp'],
    [moonwalk.still, 'image/gif'],
    [moonwalk.mp4, 'video/mp4'],
  ]) {
    const answer = await fetch(address)
    expect([answer.status, answer.headers.get('content-type')]).toEqual([200, type])
  }
  expect((await (await fetch(moonwalk.mp4)).blob()).size).toBe(moonwalk.mp4Bytes)
  // With its slash encoded, `..%2Flist` is not a step upwards to `fetch`, so it reaches the server
  // as written.
  expect((await fetch(`${server.url}/media/..%2Flist/loop.mp4`)).status).toBe(404)
})
