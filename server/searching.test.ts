/*
 * Checks that searches find what people mean, however their keyboard writes it, and that server
 * and interface agree on it. The tables pair texts or names with ways to type them; the tests send
 * these through the database's searches and compare with the interface's own functions for folding
 * and marking text. One server and one searcher, Ann, serve all tests, and what a test writes
 * stays for the next, so later ones use words of their own.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { findRanges } from '../interface/src/lib/text/highlight'
import { messageForm } from '../interface/src/lib/text/message-form'
import { parseRich } from '../interface/src/lib/text/rich'
import { searchForm } from '../interface/src/lib/text/search-form'
import { good, type Somebody, startTestServer, type TestServer } from './testing'

let server: TestServer
let ann: Somebody
beforeAll(async () => {
  server = await startTestServer()
  ann = await server.join('annie')
  // The tests below write hundreds of messages, which must not run into the limit on writing.
  await server.limit('messages', 100_000)
})
afterAll(() => server.close())

/** What was written, how somebody looks for it, and what is marked. */
const said: [string, string, string][] = [
  ['Meet at **five** sharp', 'at five', 'at five'],
  ['Don’t `stop` now', "don't stop", 'Don’t stop'],
  ['Voilà, l’été', "L'ÉTÉ", 'l’été'],
  ['Oʻtkir keldi', "o'tkir", 'Oʻtkir'],
  ['Yarın İrem gelir', 'irem', 'İrem'],
  ['Amanhã – talvez – às 9', 'amanhã - talvez', 'Amanhã – talvez'],
  ['++__Schöne__ Grüße++', 'SCHÖNE grüße', 'Schöne Grüße'],
  ['Ёлка —\nуже наша', 'елка - уже', 'Ёлка —\nуже'],
  ['Бүгін 5\u00a0000 теңге', '5 000 ТЕҢГЕ', '5\u00a0000 теңге'],
  ['Өмүр ||узун|| болсун', 'өмүр узун', 'Өмүр узун'],
  ['Шифо ёбед!', 'шифо ебед', 'Шифо ёбед'],
  ['أراك في الساعة ٥', 'فی الساعة 5', 'في الساعة ٥'],
  ['می‌خواهم کتاب را ساعت ۷', 'مي خواهم كتاب را ساعت 7', 'می‌خواهم کتاب را ساعت ۷'],
  ['See [our **shop**](https://shop.example/a) today', 'our shop today', 'our shop today'],
  ['Written in C++', 'c++', 'C++'],
  ['Grade C, and C+ or ++C++', 'c, and c+ or c', 'C, and C+ or C'],
]

test('a message is found as people type it, and the same words are marked', async () => {
  const chat = await good(ann.db.rpc('saved_chat'))
  // All are written before the first search, so a query must also leave the others out: 'c++'
  // finds “Written in C++”, but not the text where ++ around a C is only a mark.
  for (const [body] of said) {
    await good(ann.db.from('messages').insert({ conversation_id: chat, body }).select('id').single())
  }
  const bodies = (rows: { body: string }[]) => rows.map(({ body }) => body)
  for (const [body, p_query, marked] of said) {
    expect(bodies(await good(ann.db.rpc('search_messages', { p_query })))).toEqual([body])
    // The search inside a chat is a plain filter on the body, so it must understand the same
    // spellings as the function does.
    const inChat = ann.db.from('messages').select('body').ilike('body', `%${p_query}%`)
    expect(bodies(await good(inChat))).toEqual([body])
    // The interface's own form of texts must pick the same single message as the server did.
    expect(
      bodies(said.map(([body]) => ({ body }))).filter(each =>
        messageForm(each).includes(messageForm(p_query)),
      ),
    ).toEqual([body])
    // Marking works on the text without its signs: “Meet at **five** sharp” becomes “Meet at five
    // sharp”, where 'at five' runs from 5 to 12.
    const { plain } = parseRich(body)
    expect(findRanges(plain, p_query).map(({ start, end }) => plain.slice(start, end))).toEqual([marked])
  }
})

test('whoever writes long texts in marks ends nobody’s searches', async () => {
  const bob = await server.join('bobby')
  const chat = await good(bob.db.rpc('open_dm', { p_other: ann.id }))
  // About 7800 letters between two marks. Three hundred of these must not make Ann's search fail;
  // it has to come back with its 40 hits.
  const row = { conversation_id: chat, body: `**${'lantern walk '.repeat(600)}now**` }
  for (let n = 0; n < 3; n++)
    await good(bob.db.from('messages').insert(Array(100).fill(row)).select('conversation_id'))
  expect(await good(ann.db.rpc('search_messages', { p_query: 'lantern' }))).toHaveLength(40)
})

/** Names, and what their keyboards make of them. */
const names: [string, string[]][] = [
  ['İrem Yıldız', ['irem', 'İREM', 'IREM', 'yildiz', 'YILDIZ', 'yıldız']],
  ['Irmak Işık', ['ırmak', 'irmak', 'IRMAK', 'IŞIK']],
  ['Алёна Ёлкина', ['алена', 'АЛЁНА', 'елкина']],
  ['Әлия Қасымова', ['әлия', 'ӘЛИЯ', 'ҚАСЫМОВА']],
  ['كريم علي', ['کریم', 'كريم', 'علی']],
  ['کیان یزدی', ['كيان', 'يزدي', 'کیان']],
  ['Oʻgʻiloy', ["o'g'iloy", 'O‘G‘ILOY', 'oʼgʼil']],
  ['Nguyễn', ['nguyễn'.normalize('NFD'), 'NGUYỄN']],
]

test('a person is found from each keyboard', async () => {
  // The people stay, so each spelling must find its own person and none of those who joined
  // before.
  for (const [at, [name, typed]] of names.entries()) {
    const { id } = await server.join(`person_${at}`, name)
    for (const p_query of typed) {
      const found = await good(ann.db.rpc('search_profiles', { p_query }))
      expect([p_query, found.map((person: { id: string }) => person.id)]).toEqual([p_query, [id]])
      // One spelling comes with its accents as separate signs, so it is put together before it is
      // looked for in the name. Exactly one place may be marked.
      const marks = findRanges(name, p_query.normalize()).length
      expect([p_query, searchForm(name).includes(searchForm(p_query)), marks]).toEqual([p_query, true, 1])
    }
  }
})

test('the server reads the signs of all our languages as the interface does', async () => {
  // Ranges of character codes, the second number not included.
  const blocks = [
    [0x20, 0x370],
    [0x400, 0x530],
    [0x600, 0x700],
    [0x1e00, 0x1f00],
    [0x2000, 0x2213],
  ]
  const signs = blocks.flatMap(([from, to]) =>
    Array.from({ length: to! - from! }, (_, at) => String.fromCharCode(from! + at)),
  )
  // The forms are matched to the signs by position, so the array must come back in the order in
  // which it was sent.
  const form = 'select array(select app.search_form(sign) from unnest($1::text[]) sign) as forms'
  const [row] = await server.own(query => query(form, [signs]))
  // Collects the signs on which both sides differ, so a failure names them instead of only saying
  // that there are some.
  expect(signs.filter((sign, at) => searchForm(sign) !== row!.forms[at])).toEqual([])
})

test('a busy channel hides nothing in a folder that it is not in', async () => {
  // Where the answer carries no id, the first conversation in Ann's list is taken for the new one.
  const make = async (call: string, given: object) =>
    (await good(ann.db.rpc(call, given))).id ?? (await good(ann.db.rpc('list_conversations')))[0].id
  const group = await make('create_group', { p_title: 'Walkers', p_member_ids: [] })
  const channel = await make('create_channel', {
    p_title: 'Herons',
    p_handle: 'herons_daily',
    p_description: '',
  })
  const say = (conversation_id: string) =>
    good(ann.db.from('messages').insert({ conversation_id, body: 'A heron!' }).select('id').single())
  const { id } = await say(group)
  // These 45 are newer than the group's one and more than the 40 that a search returns, so without
  // a range they push it out.
  for (let n = 0; n < 45; n++) await say(channel)
  const found = async (range: object) =>
    (await good(ann.db.rpc('search_messages', { p_query: 'heron', ...range }))).map(
      (hit: { id: string }) => hit.id,
    )
  expect(await found({})).not.toContain(id)
  // Kinds and single chats add up: a conversation counts if either names it. So kind 'group' with
  // the channel gives a full 40, and two empty lists give nothing rather than everything.
  expect(await found({ p_kinds: ['dm', 'group'], p_chats: [] })).toEqual([id])
  expect(await found({ p_kinds: [], p_chats: [group] })).toEqual([id])
  expect(await found({ p_kinds: ['group'], p_chats: [channel] })).toHaveLength(40)
  expect(await found({ p_kinds: [], p_chats: [] })).toEqual([])
})

test('a bot is found among more people than are listed', async () => {
  // Only number 99 is a bot. Filtering after the list had been cut would lose it, so the choice
  // has to be made before.
  await server.own(query =>
    query(`insert into app.people (id, velmo_id, display_name, is_bot)
      select gen_random_uuid(), 'crowd_' || n, 'Crowd ' || n, n = 99 from generate_series(1, 99) n`),
  )
  const found = async (given: object) =>
    (await good(ann.db.rpc('search_profiles', { p_query: 'crowd', ...given }))).map(
      (person: { velmo_id: string }) => person.velmo_id,
    )
  expect(await found({})).not.toContain('crowd_99')
  expect(await found({ p_only_bots: true })).toEqual(['crowd_99'])
})

test('people stand in the order of their alphabet', async () => {
  // They join in another order than the expected one. By bare character codes É would come after
  // Z.
  for (const [at, name] of ['Zoé', 'Émile', 'Яна', 'Ёлкина', 'Жанна'].entries())
    await server.join(`order_${at}`, `Order ${name}`)
  const found = await good(ann.db.rpc('search_profiles', { p_query: 'order ' }))
  expect(found.map((person: { display_name: string }) => person.display_name.slice(6))).toEqual([
    'Émile',
    'Zoé',
    'Ёлкина',
    'Жанна',
    'Яна',
  ])
})

test('a broken pattern tells nobody whether a stranger wrote its words', async () => {
  const chat = await good(ann.db.rpc('saved_chat'))
  const secret = { conversation_id: chat, body: 'The heronry is near' }
  await good(ann.db.from('messages').insert(secret).select('id').single())
  const { db } = await server.join('stranger')
  // PostgreSQL complains about a pattern that ends in a backslash only when matching gets that
  // far, which depends on the row's text. An error here would tell the stranger that the words
  // exist, so the answer must be an empty list.
  for (const pattern of ['%heronry%\\', '%heronry%**\\**']) {
    expect(await good(db.from('messages').select('id').ilike('body', pattern))).toEqual([])
  }
})
