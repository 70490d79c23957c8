/*
 * Checks what the database and the `stickers` bucket allow, by calling them as two people and
 * looking at the error words and at what still loads. `store` uploads bytes, `make` turns an
 * upload into a sticker, and `load` fetches a file by its public address. Server, people, clock
 * and limits are shared by the tests, so their order counts: the last one raises the limit on
 * stickers that the one before it left at 1.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer, word } from './testing'

let server: TestServer
let ann: Somebody
let bob: Somebody
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob] = await Promise.all([server.join('annie'), server.join('bobby')])
})
afterAll(() => server.close())

/**
 * latin1 writes one byte for each character, so `\xff` is the byte 255. Dots fill up to `size`.
 */
const bytesOf = (head: string, size = 64) => new Uint8Array(Buffer.from(head.padEnd(size, '.'), 'latin1'))
/**
 * The four dots hold the place of the length, so that the kind stands at bytes 8 to 11.
 */
const webp = (size?: number) => bytesOf('RIFF....WEBP', size)
const wav = (size?: number) => bytesOf('RIFF....WAVE', size)
const bucket = ({ db }: Somebody) => db.storage.from('stickers')

async function store(person: Somebody, bytes = webp(), name: string = crypto.randomUUID()) {
  // Sounds and other bytes are declared as `image/webp` too, so the declared type can't be what
  // tells them apart.
  const { error } = await bucket(person).upload(name, bytes, { contentType: 'image/webp' })
  if (error) throw error
  return name
}
async function make(person: Somebody, more = {}) {
  const p_id = await store(person)
  const { error } = await person.db.rpc('create_sticker', { p_id, p_emoji: '🦊', ...more })
  if (error) throw error
  return p_id
}
const load = (name: string) => fetch(bucket(ann).getPublicUrl(name).data.publicUrl)

test('everybody loads pictures and sounds, and nothing else gets there', async () => {
  const picture = await load(await store(ann))
  expect([picture.status, picture.headers.get('content-type')]).toEqual([200, 'image/webp'])
  for (const [bytes, name] of [
    [bytesOf('<svg xmlns="http://www.w3.org/2000/svg"><script>')],
    [bytesOf('\xff\xd8\xff\xe0')],
    [webp(2 * 1024 * 1024 + 1)],
    [wav(614_401)],
    [webp(), 'page.html'],
    [webp(), `${ann.id}/a`],
  ] as const)
    await expect(store(ann, bytes, name)).rejects.toThrow()
  const own = await make(ann)
  await expect(store(ann, webp(), own)).rejects.toThrow()
  // The client returns errors instead of throwing them, so these calls pass quietly. What counts
  // is that both files still load.
  await bucket(bob).update(own, webp())
  const loose = await store(ann)
  await bucket(bob).remove([own, loose])
  await bucket(ann).remove([own])
  expect((await load(own)).status).toBe(200)
  expect((await load(loose)).status).toBe(200)
})

test('files that nothing uses go after a day', async () => {
  const [used, unused] = [await make(ann), await store(ann)]
  // 86,000 seconds are a little less than a day of 86,400; the next 500 pass it.
  await server.advance(86_000_000)
  expect((await load(unused)).status).toBe(200)
  await server.advance(500_000)
  expect([(await load(used)).status, (await load(unused)).status]).toEqual([200, 404])
})

test('a sticker needs a picture of one’s own and room', async () => {
  const theirs = await store(bob)
  expect(await word(ann.db.rpc('create_sticker', { p_id: theirs, p_emoji: '🦊' }))).toBe('VE055')
  const sound = await store(ann, wav())
  expect(await word(ann.db.rpc('create_sticker', { p_id: sound, p_emoji: '🦊' }))).toBe('VE055')
  expect(await word(ann.db.rpc('create_sticker_pack', { p_title: ' \n ' }))).toBe('VE056')

  const p_pack = await good(ann.db.rpc('create_sticker_pack', { p_title: ` My\n  foxes ${'x'.repeat(80)}` }))
  const first = await make(ann, { p_pack })
  await expect(make(bob, { p_pack })).rejects.toThrow('VE055')
  const [row] = await good(bob.db.rpc('sticker_pack_for', { p_sticker: first }))
  // `My foxes ` has 9 characters and 55 more make 64, where the title is cut. The space in front
  // is gone, and the line break with its spaces has become one space.
  expect(row).toMatchObject({
    title: `My foxes ${'x'.repeat(55)}`,
    mine: false,
    added: false,
    sticker_id: first,
  })

  await server.limit('pack_stickers', 1)
  await expect(make(ann, { p_pack })).rejects.toThrow('VE058')
  await server.limit('sticker_packs', 1)
  expect(await word(ann.db.rpc('create_sticker_pack', { p_title: 'More' }))).toBe('VE057')
  await server.limit('stickers', 1)
  const only = await make(bob)
  await expect(make(bob)).rejects.toThrow('VE054')
  // Bob's one place is taken, and a sticker that he adds needs a place like one that he makes.
  expect(await word(bob.db.rpc('add_sticker', { p_sticker: first }))).toBe('VE054')
  // Again, as after a lost answer.
  expect(await word(bob.db.rpc('create_sticker', { p_id: only, p_emoji: '🦊' }))).toBeNull()
  // He has this one already, so the full limit doesn't matter.
  expect(await word(bob.db.rpc('add_sticker', { p_sticker: only }))).toBeNull()
})

test('a sent sticker keeps the sound that it had', async () => {
  await server.limit('stickers', 200)
  const p_sticker = await make(ann)
  const sound = await store(ann, wav())
  const give = (person: Somebody, p_sound: string | null, p_ms: number | null) =>
    word(person.db.rpc('set_sticker_sound', { p_sticker, p_sound, p_ms }))
  // Bob may not change her sticker. Then three sounds fail for Ann: one too long, one of Bob's,
  // and a picture.
  expect(await give(bob, sound, 900)).toBe('VE055')
  expect(await give(ann, sound, 5001)).toBe('VE071')
  expect(await give(ann, await store(bob, wav()), 900)).toBe('VE071')
  expect(await give(ann, await store(ann), 900)).toBe('VE071')
  expect(await give(ann, sound, 900)).toBeNull()
  expect(await good(bob.db.rpc('sticker_sounds', { p_ids: [p_sticker] }))).toEqual([
    { sticker_id: p_sticker, sound, sound_ms: 900 },
  ])

  const conversation_id = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  const row = { conversation_id, body: `u/${p_sticker}`, message_type: 'sticker', sticker_emoji: '🦊' }
  // The row names no sound: the server fills it in from the sticker.
  const sent = await good(ann.db.from('messages').insert(row).select('sticker_sound').single())
  expect(sent).toEqual({ sticker_sound: sound })
  expect(await give(ann, null, null)).toBeNull()
  // Now the message alone still uses the file, and that must be enough to keep it.
  await bucket(ann).remove([sound])
  expect((await load(sound)).status).toBe(200)
})
