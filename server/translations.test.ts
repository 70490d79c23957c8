/*
 * Runs the test server against a small HTTP service that plays both translator and speech
 * recogniser, and checks the functions' answers and the stored translations. The service logs a
 * request in `asked` before it waits `takesMs`, so a test can act while a request is still under
 * way; `answers` is the status it gives. The people, the server and these variables are shared by
 * tests that run in order: the first leaves `answers` at 200 for the rest, and the later ones
 * empty `asked` before they count. `call` asks for a translation directly, while `server.advance`
 * lets the background work have its turn.
 */
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer } from './testing'

/** Stands in for both services: it shouts, slowly, and hears always the same. */
const asked: string[] = []
let answers: number
let takesMs = 100
let service: Server
let server: TestServer
let ann: Somebody
let bob: Somebody
let eve: Somebody
let chat: string

beforeAll(async () => {
  service = createServer(async (request, response) => {
    const parts: Buffer[] = []
    for await (const part of request) parts.push(part as Buffer)
    const body = Buffer.concat(parts)
    const isSpeech = request.url === '/speech'
    const { text, language } = isSpeech ? { text: '', language: '' } : JSON.parse(body.toString())
    // Logged before the wait below, so that polling `asked` catches a request that has no answer
    // yet.
    asked.push(isSpeech ? `speech of ${body.length} bytes` : `${language}: ${text}`)
    await new Promise(done => setTimeout(done, takesMs))
    // One word makes a single text fail while its neighbours still get the common status.
    response.statusCode = text.includes('Поломка') ? 500 : answers
    response.end(
      JSON.stringify(
        isSpeech ? { text: 'Hello there', language: 'en' } : { text: text.toUpperCase(), source: 'ru' },
      ),
    )
  })
  // Port 0 lets the system pick a free one, which is read back for the URL.
  await new Promise<void>(done => service.listen(0, 'localhost', done))
  const url = `http://localhost:${(service.address() as AddressInfo).port}`
  server = await startTestServer({ translator: `${url}/text`, speech: `${url}/speech` })
  ;[ann, bob, eve] = await Promise.all([server.join('annie'), server.join('bobby'), server.join('evelyn')])
  // Ann and Bob share this chat and Eve is not in it, so she serves as the one who may read
  // nothing.
  chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
})
afterAll(async () => {
  await server.close()
  service.close()
})

const write = async (body: string, conversation_id = chat) =>
  (await good(ann.db.from('messages').insert({ conversation_id, body }).select('id').single())).id as string

/**
 * A refusal comes back as its status merged with its JSON body, so that tests can match `code` as
 * easily as a result.
 */
const call = async (person: Somebody, name: string, body: object) => {
  const { data, error } = await person.db.functions.invoke(name, { body })
  return error ? { status: error.context.status, ...(await error.context.json()) } : data
}

test('a text is translated for whoever may read it, up to a day’s limit', async () => {
  answers = 200
  const ids = [
    await write('Привет, как дела?'),
    await write('https://example.com'),
    await write('я'.repeat(4001)),
  ]
  // The answers keep the order of the ids, so the values can be compared as a list. The last id is
  // no UUID and must end as not found instead of failing the whole query.
  const all = { kind: 'message', ids: [...ids, 'nobody’s'], language: 'en' }
  const { items } = await call(bob, 'translate-message', all)
  expect(Object.values(items)).toEqual([
    { text: 'ПРИВЕТ, КАК ДЕЛА?', source: 'ru' },
    { error: 'mt_no_text' },
    { error: 'mt_too_long' },
    { error: 'not_found' },
  ])
  const one = { kind: 'message', ids: [ids[0]!], language: 'en' }
  expect(await call(eve, 'translate-message', one)).toEqual({ items: { [ids[0]!]: { error: 'not_found' } } })
  expect(await call(bob, 'translate-message', { ...one, language: 'tg' })).toMatchObject({
    code: 'mt_unsupported',
  })
  // Every plain object inherits a `constructor`, so a bare lookup in the table of kinds would find
  // something; it has to be an own key.
  expect(await call(bob, 'translate-message', { ...one, kind: 'constructor' })).toMatchObject({
    code: 'bad_request',
  })
  answers = 429
  expect(await call(bob, 'translate-message', one)).toEqual({ items: { [ids[0]!]: { error: 'mt_busy' } } })
  answers = 200
  // Bob has used up two by now: the first text of the first call and the one that met 429. The
  // link and the overlong text were turned down before the limit was asked, and so was the
  // unsupported language.
  await server.limit('translations', 2)
  expect(await call(bob, 'translate-message', one)).toEqual({ items: { [ids[0]!]: { error: 'mt_limit' } } })
  await server.limit('translations', 500)
})

test('new texts of a group that wants it are translated, and never the words before an edit', async () => {
  await bob.db.rpc('set_group_invites', { p_value: 'everyone' })
  const { id: group } = await good(ann.db.rpc('create_group', { p_title: 'Hikers', p_member_ids: [bob.id] }))
  await server.own(query => query('update conversations set translate = true where id = $1', [group]))
  const stored = async () =>
    good(bob.db.from('message_translations').select('language, body').order('language'))
  asked.length = 0
  const id = await write('Старые слова', group)
  // This goes to the direct chat, which never asked for translation; the last line checks that the
  // service didn't hear of it.
  await write('Не переводить')
  // Not awaited, because the edit has to fall into the middle of this turn.
  const work = server.advance(5000)
  await expect.poll(() => asked.length).toBe(1)
  await good(ann.db.rpc('edit_message', { p_message: id, p_body: 'Новые слова' }))
  await work
  // The turn worked on the old words, so its result must not be kept; the next turn translates the
  // new ones.
  expect(await stored()).toEqual([])
  await server.advance(5000)
  expect(await stored()).toEqual([
    { language: 'en', body: 'НОВЫЕ СЛОВА' },
    { language: 'kk', body: 'НОВЫЕ СЛОВА' },
  ])
  expect(asked.filter(text => text.includes('переводить'))).toEqual([])
})

test('the server ends at once while a slow service translates, and goes on at the next start', async () => {
  const given = { p_title: 'Slow', p_handle: 'slow_news', p_description: '', p_language: 'ru' }
  const channel = await good(ann.db.rpc('create_channel', given))
  asked.length = 0
  takesMs = 30_000
  await server.limit('messages', 100)
  // Twenty texts into two languages each, at 30 seconds a request and one after another, would
  // take 20 minutes.
  for (let n = 0; n < 20; n++) await write(`Новость ${n}`, channel)
  // The server's own next turn, as nobody waits for the rest of this one.
  await server.own(query => query("update app.clock set shift = shift + interval '5 s'"))
  await expect.poll(() => asked.length).toBeGreaterThan(0)
  const start = Date.now()
  await server.restart(0)
  // Less than the 30 seconds of a single answer, so the stop must have cut off the request instead
  // of waiting for it.
  expect(Date.now() - start).toBeLessThan(15_000)
  takesMs = 100
  await server.advance(0)
  const waiting =
    'select from app.to_translate t join messages m on m.id = t.message_id where conversation_id = $1'
  // The query selects no columns but still gives a row for each match, so an empty list means that
  // nothing waits any more.
  expect(await server.own(query => query(waiting, [channel]))).toEqual([])
})

test('a text at which the service fails keeps no other from being translated', async () => {
  const given = { p_title: 'Repairs', p_handle: 'repairs', p_description: '', p_language: 'ru' }
  const channel = await good(ann.db.rpc('create_channel', given))
  // The first two can't be translated, one by the service's failure and one by its length;
  // `slice(2)` below leaves the two that must be.
  const ids = [await write('Поломка', channel), await write('я'.repeat(4001), channel)]
  for (const text of ['Первое слово', 'Второе слово']) ids.push(await write(text, channel))
  asked.length = 0
  for (let turn = 0; turn < 3; turn++) await server.advance(60_000)
  const translated = await good(
    ann.db.from('message_translations').select('message_id').eq('language', 'en').in('message_id', ids),
  )
  expect(new Set(translated.map(({ message_id }) => message_id))).toEqual(new Set(ids.slice(2)))
  expect(asked.some(text => text.length > 4000)).toBe(false)
  expect(asked.filter(text => text.includes('Поломка')).length).toBeGreaterThan(1)
})

test('a few words of a channel are in its language, unless they tell another one', async () => {
  const given = { p_title: 'News', p_handle: 'short_news', p_description: '', p_language: 'en' }
  const channel = await good(ann.db.rpc('create_channel', given))
  asked.length = 0
  await write('Number 60', channel)
  await write('Новые слова', channel)
  await server.advance(5000)
  // “Number 60” takes the channel's English and goes to Russian and Kazakh; the Cyrillic text
  // tells its own language and goes to English and Kazakh. Sorted, since the order of sending
  // doesn't matter here.
  expect(asked.sort()).toEqual(['en: Новые слова', 'kk: Number 60', 'kk: Новые слова', 'ru: Number 60'])
})

test('a voice message is recognised once for all who may hear it, and its words can be translated', async () => {
  const path = `${chat}/1-voice.ogg`
  // These are 16 bytes, as `p_size` says below.
  const recording = new Blob(['OggS and a voice'], { type: 'audio/ogg' })
  await ann.db.storage.from('attachments').upload(path, recording, { contentType: 'audio/ogg' })
  const messageId = await good(
    ann.db.rpc('send_attachment', {
      p_conversation: chat,
      p_path: path,
      p_mime: 'audio/ogg',
      p_size: 16,
      p_type: 'audio',
      p_width: null,
      p_height: null,
      p_duration_ms: 900,
      p_reply_to: null,
    }),
  )
  asked.length = 0
  // Both ask at the same moment, before any transcript exists, and still the service may hear one
  // request.
  const both = await Promise.all([ann, bob].map(person => call(person, 'transcribe-voice', { messageId })))
  const said = { text: 'Hello there', language: 'en' }
  expect([...both, await call(bob, 'transcribe-voice', { messageId })]).toEqual([said, said, said])
  expect(asked).toHaveLength(1)
  expect(await call(eve, 'transcribe-voice', { messageId })).toMatchObject({ code: 'stt_failed' })
  const wanted = { kind: 'message', ids: [messageId], language: 'de' }
  // A voice message has no body of its own, so the translation falls back on the transcript.
  expect((await call(bob, 'translate-message', wanted)).items[messageId].text).toBe('HELLO THERE')
  await good(ann.db.rpc('delete_message', { p_message: messageId }))
  expect(await server.own(query => query('select * from app.transcripts'))).toEqual([])
})
