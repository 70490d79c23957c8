/*
 * Brings old chats and photos from another messenger into a running test server and checks what
 * comes in, what is skipped, what is refused and who hears of it. The later tests follow imported
 * words through lists, search, forwarding and a ban. Most tests share one chat between Ann and
 * Bob, and they all share one server, so they lean on their order: keys already brought, changed
 * limits and a clock moved ahead stay for the tests that follow. The helpers send rows or photos
 * as a given person and read the result back.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Row } from './database'
import { good, type Somebody, startTestServer, type TestServer, until, word } from './testing'

let server: TestServer
let ann: Somebody
let bob: Somebody
let eve: Somebody
let chat: string
// Ann and Bob share the chat. Eve stays outside it, so that she can stand for a stranger and,
// later, for somebody who blocks Ann.
beforeAll(async () => {
  server = await startTestServer()
  ann = await server.join('annie')
  bob = await server.join('bobby')
  eve = await server.join('evelyn')
  chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
})
afterAll(() => server.close())

const MINUTE = '2019-05-01T10:00:00.000Z'
/**
 * Rows fall into the same minute unless told otherwise, so their time says nothing of their order.
 * Whatever is in `more` wins, as it is spread last.
 */
const row = (k: string, more: Row = {}) => ({ k, t: MINUTE, a: 'Anna', m: false, b: k, ...more })

/**
 * The rows are `unknown` so that broken ones can be sent as well. The bare answer is returned, and
 * each test decides whether it expects a result or a refusal.
 */
const bring = ({ db }: Somebody, rows: unknown, p_conversation = chat, p_source = 'whatsapp') =>
  db.rpc('import_messages', { p_conversation, p_source, p_rows: rows })

const written = async (columns: string, { db } = ann) =>
  (await good(
    db.from('messages').select(columns).eq('conversation_id', chat).order('created_at'),
  )) as unknown as Row[]

const jpeg = new Uint8Array([0xff, 0xd8, 0xff, 0xe0, 1])

/**
 * The file must be uploaded before it is imported by its path. The type and the size told here are
 * wrong on purpose: a test below expects those of the real file.
 */
async function bringPhoto({ db }: Somebody, p_key: string, p_conversation = chat) {
  const p_path = `${p_conversation}/${p_key}.jpg`
  await db.storage.from('attachments').upload(p_path, jpeg)
  const told = { p_at: MINUTE, p_author: '', p_mine: true, p_body: '', p_reply_key: null }
  const file = { p_path, p_mime: 'image/png', p_size: 1e9, p_width: 4, p_height: 3 }
  return db.rpc('import_photo', { p_conversation, p_source: 'whatsapp', p_key, ...told, ...file })
}

/**
 * The order of the list is kept, so comparing two of them shows a chat that moved as well as a
 * changed count or preview.
 */
const listed = async ({ db }: Somebody) =>
  ((await good(db.rpc('list_conversations'))) as Row[]).map(({ id, unread, preview }) => [
    id,
    unread,
    preview,
  ])

test('a history keeps its order, comes in once, and moves no chat', async () => {
  // A message of today and a newer group exist before the import. The history must end up before
  // the one, and must not lift the chat above the other.
  await good(ann.db.from('messages').insert({ conversation_id: chat, body: 'Today' }).select('id'))
  const room = await good(ann.db.rpc('create_group', { p_title: 'Room', p_member_ids: [] }))
  const before = [await listed(ann), await listed(bob)]
  const heard: Row[] = []
  const channel = bob.db
    .channel('any')
    .on('postgres_changes', { event: 'INSERT', schema: 'public', table: 'messages' }, ({ new: made }) =>
      heard.push(made),
    )
  // Waits until the subscription stands, or the first import could pass unheard.
  await new Promise(joined => channel.subscribe(status => status === 'SUBSCRIBED' && joined(null)))

  const names = Array.from({ length: 30 }, (_, n) => `k${n}`)
  const rows = names.map(name => row(name))
  // Spaces around the name must go, and `r` names the key of an earlier row, which must turn into
  // a reply to that message. The blank row after it must be skipped.
  rows[7] = row('k7', { m: true, a: ' Ann ', r: 'k3' })
  rows[8] = row('k8', { b: ' ' })
  // 21 rows: k0 to k19 and k0 once more. The blank k8 and the repeated k0 are skipped, which
  // leaves 19. Bob's 30 then add only k20 to k29.
  expect(await good(bring(ann, [...rows.slice(0, 20), rows[0]]))).toEqual({ inserted: 19, skipped: 2 })
  // The other one brings the same chat.
  expect(await good(bring(bob, rows))).toEqual({ inserted: 10, skipped: 20 })
  expect(await good(bring(bob, rows))).toEqual({ inserted: 0, skipped: 30 })

  const all = await written('id, body, created_at, sender_id, imported_as, imported_author, reply_to')
  // The last message is 'Today', which was not imported.
  const old = all.slice(0, -1)
  expect(old.map(({ body }) => body)).toEqual(names.filter(name => name !== 'k8'))
  // The first 16 characters reach down to the minute. Seconds may differ, which leaves room to
  // keep the rows in order.
  expect(new Set(old.map(({ created_at }) => created_at.slice(0, 16)))).toEqual(
    new Set([MINUTE.slice(0, 16)]),
  )
  expect(old[7]).toMatchObject({
    sender_id: ann.id,
    imported_as: ann.id,
    imported_author: 'Ann',
    reply_to: old[3]!.id,
  })
  // Words that are not the bringer's own belong to the other one of the two: k0 came from Ann and
  // counts as Bob's, k29 came from Bob and counts as Ann's.
  expect([old[0]!.imported_as, old.at(-1)!.imported_as]).toEqual([bob.id, ann.id])

  expect([await listed(ann), await listed(bob)]).toEqual(before)
  expect(before[0]![0]![0]).toBe(room.id)
  // 29 messages came in, but only two are heard of, as many as there were imports that added
  // something. The count is checked again at the end, in case more arrive late.
  await until(() => heard.length === 2)
  await good(ann.db.rpc('delete_message', { p_message: old[0]!.id }))
  const p_keys = ['k0', 'k8', 'k9', 'other']
  // k0 is still known although its message was just deleted, so it would not come back with
  // another import. The blank k8 left no key behind.
  const known = await good(bob.db.rpc('import_known_keys', { p_conversation: chat, p_keys }))
  expect(known.toSorted()).toEqual(['k0', 'k9'])
  expect(heard.length).toBe(2)
})

test('what lies ahead comes in now, long texts are cut at whole characters, and time to live runs from today', async () => {
  await good(ann.db.rpc('set_auto_delete', { p_conversation: chat, p_seconds: 3600 }))
  // One letter and 4000 foxes are 4001 characters but 8001 units of a string, as a fox takes two.
  // A cut at 8000 units would split the last fox. Expected is the text without its last two units,
  // which is 4000 whole characters.
  const fox = `a${'🦊'.repeat(4000)}`
  await good(bring(ann, [row('ahead', { t: '2999-01-01T00:00:00Z' }), row('long', { b: fox })]))
  const all = await written('body, created_at, expires_at')
  const ahead = all.find(({ body }) => body === 'ahead')!
  expect(Math.abs(Date.parse(ahead.created_at) - Date.now())).toBeLessThan(60_000)
  const long = all.find(({ body }) => body.startsWith('a🦊'))!
  expect(long.body).toBe(fox.slice(0, -2))
  // The time to live is 3600 seconds, and 3000 of them must be left, which gives a slow run ten
  // minutes. Counted from the day of the old message it would have run out long ago.
  expect(Date.parse(long.expires_at)).toBeGreaterThan(Date.now() + 3_000_000)
  // The chat is shared, so the tests that follow need it without a time to live.
  await good(ann.db.rpc('set_auto_delete', { p_conversation: chat, p_seconds: 0 }))
})

test('a bot in the chat hears nothing of old talk', async () => {
  const bot = await good(ann.db.functions.invoke('create-bot', { body: { name: 'Bot', handle: 'old_bot' } }))
  const talk = await good(ann.db.rpc('open_dm', { p_other: bot.id }))
  // '/start' is brought as old talk, and only the message written afterwards may show up among the
  // bot's updates.
  await good(bring(ann, [row('/start')], talk))
  await good(ann.db.from('messages').insert({ conversation_id: talk, body: 'Today' }).select('id'))
  const told = await server.own(query =>
    query("select content -> 'message' ->> 'text' as text from app.bot_updates"),
  )
  expect(told).toEqual([{ text: 'Today' }])
})

test('each refusal has its word', async () => {
  const p_member_ids: string[] = []
  const group = (await good(ann.db.rpc('create_group', { p_title: 'Many', p_member_ids }))).id
  // Bob is put in by SQL and without a role, so that he is a member but no admin when he tries to
  // import.
  await server.own(query =>
    query('insert into conversation_members (conversation_id, user_id) values ($1, $2)', [group, bob.id]),
  )
  const news = await server.makeChannel('News', ann)
  const shut = await good(ann.db.rpc('open_dm', { p_other: eve.id }))
  // The chat was opened before the block, so it exists but is closed to Ann.
  await eve.db.from('blocks').insert({ blocked_id: ann.id })
  const many = Array.from({ length: 201 }, (_, n) => row(`m${n}`))
  // The refusal, who tries, the rows, the place and the source. A source left out is undefined, so
  // `bring` falls back to its default.
  const cases: [string, Somebody, unknown, string, string?][] = [
    ['import_bad_source', ann, [], chat, 'icq'],
    ['not_member', eve, [row('a')], chat],
    ['import_not_here', ann, [row('a')], news],
    ['import_closed', ann, [row('a')], shut],
    ['import_admins_only', bob, [row('a')], group],
    ['import_too_many', ann, many, chat],
    ['import_bad_row', ann, [row('')], chat],
    ['import_bad_row', ann, [row('k'.repeat(65))], chat],
    ['import_bad_row', ann, [row('fine'), row('a', { t: 'soon' })], chat],
    ['import_bad_row', ann, [row('a', { t: 'infinity' })], chat],
    ['import_bad_row', ann, [row('a', { t: null })], chat],
  ]
  for (const [refusal, who, rows, where, source] of cases)
    expect(await word(bring(who, rows, where, source))).toBe(refusal)
  // 'fine' was a good row next to a bad one. Its key is unknown, so one bad row keeps out the
  // whole import.
  expect(await good(ann.db.rpc('import_known_keys', { p_conversation: chat, p_keys: ['fine'] }))).toEqual([])

  // 100 rows are more than the 60 allowed, 20 are not. The 50 after that would make at least 70,
  // so they pass only because a day has gone by.
  await server.own(query => query("update app.limits set amount = 60 where name = 'imported_messages'"))
  expect(await word(bring(ann, many.slice(0, 100)))).toBe('import_daily_limit')
  expect(await word(bring(ann, many.slice(0, 20)))).toBe(null)
  await server.advance(86_400_000)
  expect(await word(bring(ann, many.slice(20, 70)))).toBe(null)
})

test('photos count for the hour, stay when nobody else uses them, and are told twice that they are there', async () => {
  // Two photos are allowed. p1 is told twice that it is there but counts once, or p2 would be
  // refused. k1 gives false, since a message of the first test already has that key in this chat.
  await server.own(query => query("update app.limits set amount = 2 where name = 'import_photos'"))
  expect(await good(bringPhoto(ann, 'p1'))).toBe(true)
  expect(await good(bringPhoto(ann, 'p1'))).toBe(true)
  expect(await good(bringPhoto(bob, 'k1'))).toBe(false)
  expect(await word(bringPhoto(ann, 'p2'))).toBe(null)
  expect(await word(bringPhoto(ann, 'p3'))).toBe('VE001')
  await server.advance(3 * 86_400_000)
  expect(await word(bringPhoto(ann, 'p3'))).toBe(null)
  const pictures = await good(
    ann.db.from('message_attachments').select('storage_path, mime_type, size_bytes'),
  )
  expect(pictures.map(({ storage_path }) => storage_path).toSorted()).toEqual(
    ['p1', 'p2', 'p3'].map(key => `${chat}/${key}.jpg`),
  )
  // The real type and the real 5 bytes are kept, not the png of 1e9 bytes that `bringPhoto` told.
  expect(pictures[0]).toMatchObject({ mime_type: 'image/jpeg', size_bytes: jpeg.length })
  // In `like` an underscore stands for one character, so p1 to p3 match and Bob's k1 does not.
  const kept = await server.own(query =>
    query("select path from app.stored_files where path like '%/p_.jpg'"),
  )
  expect(kept).toHaveLength(3)
  // Three photos of 5 bytes fill 15 of 16, and a fourth would make 20. p3 and p4 alone make only
  // 10, so the photos from days ago must count too. A little more than an hour passes first, so
  // that the limit on their number is not what refuses p4.
  await server.own(query => query("update app.limits set amount = 16 where name = 'import_photo_bytes'"))
  await server.advance(3_700_000)
  expect(await word(bringPhoto(ann, 'p4'))).toBe('VE002')
})

test('imported words stay their author’s, wherever they go', async () => {
  const { id: group } = await good(ann.db.rpc('create_group', { p_title: 'Lake', p_member_ids: [] }))
  const own = { m: true, a: 'Ann of old' }
  const places = [
    { to: chat, rows: [row('w1', { b: 'Whose Boris' }), row('w2', { b: 'Whose Ann', ...own })] },
    { to: group, rows: [row('w3', { b: 'Whose Vera', a: 'Vera of old' })] },
  ]
  for (const { to, rows } of places) await good(bring(ann, rows, to))
  const list = (await good(ann.db.rpc('list_conversations'))) as Row[]
  // The preview shows only the first word of 'Vera of old', and it is not Ann's although she
  // brought it.
  expect(list.find(({ id }) => id === group)).toMatchObject({ preview_author: 'Vera', preview_mine: false })

  const hits = (await good(ann.db.rpc('search_messages', { p_query: 'Whose' }))) as Row[]
  const authors = hits.map(({ body, sender_id, sender_name }) => [body, sender_id, sender_name])
  // In a chat of two the words fall to one of its two accounts, whatever name the row gave. In a
  // group there is no account to give them to, so the name stays and the sender is null.
  expect(authors.toSorted()).toEqual([
    ['Whose Ann', ann.id, 'Annie'],
    ['Whose Boris', bob.id, 'Bobby'],
    ['Whose Vera', null, 'Vera of old'],
  ])

  // Reads the new message back as the person who forwarded it, to see what it says of its author.
  const forward = async ({ db }: Somebody, p_message: string, p_to: string) => {
    const id = await good(db.rpc('forward_text', { p_message, p_to }))
    const columns = 'id, forwarded_from, forwarded_name, imported_from'
    return good(db.from('messages').select(columns).eq('id', id).single())
  }
  const cat = await server.join('cat_low')
  const toCat = await good(ann.db.rpc('open_dm', { p_other: cat.id }))
  const saved = await good(cat.db.rpc('saved_chat'))
  // Every hit is forwarded twice, by Ann to Cat and by Cat to her saved chat. The second time must
  // name the same author as the first, not Ann.
  for (const { id, sender_id, sender_name } of hits) {
    const first = await forward(ann, id, toCat)
    // What Ann says that others wrote leads to nobody's account.
    const isOwn = sender_id === ann.id
    // 'Whose Boris' shows it best: the search gives Bob's account as its sender, yet the forwarded
    // message carries only the name 'Bobby' and no account.
    const author = {
      forwarded_from: isOwn ? ann.id : null,
      forwarded_name: isOwn ? null : sender_name,
      imported_from: null,
    }
    expect(first).toMatchObject(author)
    expect(await forward(cat, first.id, saved)).toMatchObject(author)
  }
})

test('whoever is banned takes their own words along, not those that they imported', async () => {
  const { id: group } = await good(ann.db.rpc('create_group', { p_title: 'Cliff', p_member_ids: [] }))
  // Bob needs the role of an admin, as plain members may not import into a group.
  await server.own(query =>
    query("insert into conversation_members (conversation_id, user_id, role) values ($1, $2, 'admin')", [
      group,
      bob.id,
    ]),
  )
  await good(bring(bob, [row('c1', { b: 'Vera’s' }), row('c2', { b: 'Bob’s', m: true })], group))
  const about = { p_conversation: group, p_user: bob.id }
  expect(await word(ann.db.rpc('ban_member', { ...about, p_wipe: true }))).toBeNull()
  const left = ann.db.from('messages').select('body').eq('conversation_id', group).is('deleted_at', null)
  // Both imported texts end in ’s, and the filter leaves out whatever else the group may hold. Bob
  // brought both, but only the one marked as his own goes with him.
  expect((await good(left)).map(({ body }) => body).filter(body => /’s$/.test(body))).toEqual(['Vera’s'])
})
