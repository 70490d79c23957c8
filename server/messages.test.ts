/*
 * Sends, edits, deletes, reacts to and searches messages on one test server, mostly in a direct
 * chat of two people with a third as the outsider. `insert` hands back whatever the server
 * answered and `say` the stored row, so that a test can compare either the refusal or what became
 * of the values it sent. The chat, the clock and the limits are shared: what one test leaves there
 * is seen by those after it, and one of them counts on that. The tests on races and order also
 * listen for live changes and compare them with the stored state.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { good, listen, type Somebody, startTestServer, type TestServer, until, word } from './testing'

let server: TestServer
let ann: Somebody
let bob: Somebody
let eve: Somebody
let chat: string
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob, eve] = await Promise.all([server.join('annie'), server.join('bobby'), server.join('evelyn')])
  // The last test alone sends 1,200 messages, and nearly all the others send several in a row.
  await server.limit('messages', 100_000)
  chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
})
afterAll(() => server.close())

const jpeg = new Uint8Array([0xff, 0xd8, 0xff, 0xe0, 1])

/**
 * What an insert reads back, so that tests see the row as it was stored and not as it was sent.
 */
const columns =
  'id, body, sender_id, created_at, message_type, reply_to, edited_at, reply_quote, effect, stickers, sticker_emoji'
/**
 * `row` comes last, so a case can replace the chat, the sender or the text. The query is returned
 * unjudged, as many callers want its error.
 */
const insert = (person: Somebody, row: object) =>
  person.db
    .from('messages')
    .insert({ conversation_id: chat, sender_id: person.id, body: 'Hi', ...row })
    .select(columns)
    .single()
const say = (person: Somebody, row: object) => good(insert(person, row))

test('a refused send is a word', async () => {
  const group = (await good(ann.db.rpc('create_group', { p_title: 'Room', p_member_ids: [] }))).id
  const topic = await good(ann.db.rpc('create_topic', { p_conversation: group, p_title: 'Talk' }))
  // A chat that doesn't exist gives the same word as one the person isn't in, so the answer
  // doesn't tell which it was. The topic is a real one, but of the group, while the message goes
  // to the direct chat. A no-break space counts as blank, like a space or a line break.
  const cases: [string, Somebody, object][] = [
    ['not_member', eve, {}],
    ['not_member', ann, { conversation_id: crypto.randomUUID() }],
    ['cannot_post', ann, { sender_id: bob.id }],
    ['topic_foreign', ann, { topic_id: topic }],
    ['system_message_forbidden', ann, { message_type: 'system' }],
    ['poll_via_create_poll', ann, { message_type: 'poll' }],
    ['Неизвестный тип вложения', ann, { message_type: 'image' }],
    ['empty', ann, { body: ' \n\u00a0' }],
    ['body_too_long', ann, { body: 'x'.repeat(8001) }],
  ]
  for (const [refusal, person, row] of cases) expect(await word(insert(person, row))).toBe(refusal)
  // The ban is written straight into its table, as the test is about what a banned person gets to
  // read.
  await server.own(query =>
    query("insert into app.bans values ($1, $2, app.now() + interval '1 hour', 'Rude')", [group, eve.id]),
  )
  const { error } = await insert(eve, { conversation_id: group })
  expect(error?.message).toBe('banned_here')
  // The details of the error are JSON in a string: the reason and the end of the ban travel there,
  // while the message stays a plain word.
  expect(JSON.parse(error!.details)).toMatchObject({ reason: 'Rude', until: expect.any(String) })
})

test('too many in a row are refused until a while has passed, or the clock was put back', async () => {
  await server.limit('messages', 3)
  // Eve's own saved chat, so that these messages don't turn up in the chat the other tests read.
  const conversation_id = await good(eve.db.rpc('saved_chat'))
  // Hides the outer `say` within this test and gives the error's code, or undefined for a message
  // that was sent. The sends are awaited one by one, so it is certain that the fourth is the
  // refused one.
  const say = async () => (await insert(eve, { conversation_id })).error?.code
  const results = []
  for (let i = 0; i < 4; i++) results.push(await say())
  expect(results).toEqual([undefined, undefined, undefined, 'VE030'])
  await server.advance(11_000)
  for (let i = 0; i < 3; i++) expect(await say()).toBeUndefined()
  // The three sends before filled the limit again. With the clock an hour back they lie in the
  // future, and they must not block anything until the clock has caught up.
  await server.advance(-3600_000)
  expect(await say()).toBeUndefined()
  // The hour is undone, but the 11 seconds from before stay: for the tests that follow, the server
  // is that much ahead of `Date.now()`.
  await server.advance(3600_000)
  await server.limit('messages', 100_000)
})

test('only what a person may set is taken from them', async () => {
  const forged = {
    created_at: '2001-01-01T00:00:00Z',
    view_once: true,
    forwarded_from: bob.id,
    comments_count: 9,
    imported_from: 'telegram',
  }
  // The insert isn't refused: values that aren't Ann's to set are replaced by the server's own
  // without a word.
  const { id } = await say(ann, forged)
  const [row] = await good(bob.db.from('messages').select('*').eq('id', id))
  expect(row).toMatchObject({
    view_once: false,
    forwarded_from: null,
    comments_count: 0,
    imported_from: null,
  })
  expect(Date.parse(row.created_at)).toBeGreaterThan(Date.now() - 60_000)
})

test('a repeated send is stored once, whatever has changed meanwhile', async () => {
  const id = crypto.randomUUID()
  await say(ann, { id, body: 'Once' })
  // A block now stands in the way of new messages. The repeat must still be reported as a
  // duplicate, since the sender has to learn that the first one arrived.
  await bob.db.from('blocks').insert({ blocked_id: ann.id })
  const { error, status } = await insert(ann, { id, body: 'Twice' })
  expect([error?.code, status]).toEqual(['23505', 409])
  expect(error?.message).toContain('messages_pkey')
  // The chat is shared, so the block has to go before the next test.
  await bob.db.from('blocks').delete().eq('blocked_id', ann.id)
  // An upsert would replace the row that has this id, and with it get round the rules for editing.
  // It has to fail, and the first text has to stay.
  const upsert = await ann.db
    .from('messages')
    .upsert({ id, conversation_id: chat, sender_id: ann.id, body: 'Over' })
  expect(upsert.error).not.toBeNull()
  expect(await good(bob.db.from('messages').select('body').eq('id', id))).toEqual([{ body: 'Once' }])
})

test('a quote must stand in the answered message of this chat', async () => {
  const saved = await good(eve.db.rpc('saved_chat'))
  // A message Ann can't read. Were her quote of it accepted, the answer would confirm a guess at
  // its content.
  const secret = await say(eve, { conversation_id: saved, body: 'The code is 4711' })
  const asked = await say(bob, { body: 'Tea or coffee?' })
  // Each pair is what is sent and what is stored. Nothing here is refused: a quote is trimmed, one
  // that isn't in the message is dropped while the answer stays, and for a message that isn't in
  // this chat or doesn't exist both are dropped.
  const cases: [object, object][] = [
    [
      { reply_to: asked.id, reply_quote: ' coffee ' },
      { reply_to: asked.id, reply_quote: 'coffee' },
    ],
    [
      { reply_to: asked.id, reply_quote: 'cocoa' },
      { reply_to: asked.id, reply_quote: null },
    ],
    [
      { reply_to: secret.id, reply_quote: '4711' },
      { reply_to: null, reply_quote: null },
    ],
    [
      { reply_to: crypto.randomUUID(), reply_quote: 'x' },
      { reply_to: null, reply_quote: null },
    ],
    [{ reply_quote: 'coffee' }, { reply_to: null, reply_quote: null }],
  ]
  for (const [sent, stored] of cases) expect(await say(ann, sent)).toMatchObject(stored)
})

test('stickers and effects', async () => {
  // Quotes, commas and spaces have a meaning in the text form of a Postgres array, so these names
  // would come back changed if they weren't escaped. There are twelve, of which ten are kept.
  const stickers = Array.from({ length: 12 }, (_, n) => `set/"${n}", x`)
  expect((await say(ann, { stickers, effect: 'party' })).stickers).toEqual(stickers.slice(0, 10))
  const { error } = await insert(ann, { effect: 'unknown' })
  expect([error?.code, error?.message]).toEqual(['23514', expect.stringContaining('messages_effect_check')])
  const long = 'x'.repeat(201)
  expect((await insert(ann, { stickers: ['cats/laugh', long] })).error?.code).toBe('23514')
  // A list of lists is flattened and then cut: of 24 names the first ten remain.
  expect((await say(ann, { stickers: [stickers, stickers] })).stickers).toEqual(stickers.slice(0, 10))
  // One whole emoji is kept, however many code points it is made of: cut by code points, the woman
  // at the computer would lose her computer, and a flag would become half a pair. Anything that
  // doesn't begin with an emoji becomes null, and the sticker is still sent.
  const emoji: [given: string | null, kept: string | null][] = [
    ['🦊', '🦊'],
    ['👩🏽‍💻🦊', '👩🏽‍💻'],
    ['👨‍👩‍👧‍👦', '👨‍👩‍👧‍👦'],
    ['🏴󠁧󠁢󠁳󠁣󠁴󠁿', '🏴󠁧󠁢󠁳󠁣󠁴󠁿'],
    ['🇰🇿🇰🇿', '🇰🇿'],
    ['1️⃣', '1️⃣'],
    ['❤️', '❤️'],
    ['READ THIS', null],
    [long, null],
    [null, null],
  ]
  for (const [sticker_emoji, kept] of emoji) {
    const sticker = { body: 'cats/laugh', message_type: 'sticker', sticker_emoji }
    expect((await say(ann, sticker)).sticker_emoji).toBe(kept)
  }
})

test('messages are edited by their author and deleted by either person', async () => {
  const { id } = await say(ann, { body: 'Helo' })
  const edit = (person: Somebody, p_body: string, p_message = id) =>
    person.db.rpc('edit_message', { p_message, p_body })
  expect(await word(edit(ann, 'Hello'))).toBeNull()
  // Bob sees the message and learns that he can't edit it. Eve gets the word for something that
  // isn't there.
  expect(await word(edit(bob, 'Mine now'))).toBe('not_editable')
  expect(await word(edit(eve, 'Mine now'))).toBe('no_subject')
  expect(await word(edit(ann, '  '))).toBe('empty_body')
  expect(await word(edit(ann, 'x'.repeat(8001)))).toBe('body_too_long')
  const sticker = await say(ann, { body: 'dragons/hello', message_type: 'sticker', sticker_emoji: '👋' })
  expect(await word(edit(ann, 'text', sticker.id))).toBe('not_editable')
  // 42501 is Postgres's code for a missing privilege: even the author can't update the row
  // directly, so the checks of `edit_message` can't be skipped.
  expect((await ann.db.from('messages').update({ body: 'direct' }).eq('id', id)).error?.code).toBe('42501')

  // The reaction and the pin are there so that the deletion has something to take along.
  await good(bob.db.from('message_reactions').insert({ message_id: id, emoji: '👍' }).select('emoji'))
  expect(await word(ann.db.rpc('pin_message', { p_message: id }))).toBeNull()
  expect(await word(eve.db.rpc('delete_message', { p_message: id }))).toBe('no_subject')
  expect(await word(bob.db.rpc('delete_message', { p_message: id }))).toBeNull()
  // The row itself stays, without its text and with the time of its deletion, so that others can
  // learn of it.
  const [left] = await good(
    ann.db.from('messages').select('body, deleted_at, message_reactions(emoji)').eq('id', id),
  )
  expect(left).toEqual({ body: '', deleted_at: expect.any(String), message_reactions: [] })
  expect(await good(ann.db.rpc('pinned_message', { p_conversation: chat }))).toEqual([])
})

test('what is deleted stays deleted, whatever edits run at the same moment', async () => {
  const filter = `conversation_id=eq.${chat}`
  // Listening starts before the albums exist, so that no update is missed.
  const { heard } = await listen(bob, `kiv:messages:${chat}:race`, {
    event: 'UPDATE',
    table: 'messages',
    filter,
  })
  // 25 albums with three files each are 75 uploads by one person.
  await server.limit('uploads', 10_000)
  const albums = await Promise.all(
    Array.from({ length: 25 }, async (_, n) => {
      const items = ['a', 'b', 'c'].map(name => ({ path: `${chat}/${n}${name}.jpg`, width: 1, height: 1 }))
      for (const { path } of items) await good(ann.db.storage.from('attachments').upload(path, jpeg))
      // Two of the three files go into the album; the third is kept for the replacement.
      const given = { p_conversation: chat, p_body: 'Secret', p_items: items.slice(0, 2), p_reply_to: null }
      return { id: await good(ann.db.rpc('send_album', given)), paths: items.map(({ path }) => path) }
    }),
  )
  // For each album an edit, a replaced photo, a deletion and a reaction run at once, 100 calls in
  // all. Their answers aren't looked at: a call that comes after the deletion may be refused. What
  // counts is that each order ends in the same state.
  await Promise.all(
    albums.flatMap(({ id, paths: [old, , fresh] }) => [
      ann.db.rpc('edit_message', { p_message: id, p_body: 'Secret again' }),
      ann.db.rpc('replace_message_photo', {
        p_message: id,
        p_old_path: old,
        p_path: fresh,
        p_mime: 'image/jpeg',
        p_size: 5,
        p_width: 1,
        p_height: 1,
      }),
      bob.db.rpc('delete_message', { p_message: id }),
      bob.db.from('message_reactions').insert({ message_id: id, emoji: '👍' }),
    ]),
  )
  const ids = albums.map(({ id }) => id)
  // Takes all image messages Bob can see, so the comparison holds as long as no other test in this
  // file leaves one behind.
  const left = await good(
    bob.db
      .from('messages')
      .select('body, deleted_at, message_attachments(*), message_reactions(*)')
      .eq('message_type', 'image'),
  )
  const gone = { body: '', deleted_at: expect.any(String), message_attachments: [], message_reactions: [] }
  expect(left).toEqual(ids.map(() => gone))
  const last = () => ids.map(id => heard.findLast(({ new: row }) => row.id === id)?.new)
  // Updates arrive on their own time, so wait until the last one heard of each album says that it
  // is deleted.
  await until(() => last().every(row => row?.deleted_at))
  // The stored rows could be right while an update on its way still paired a deletion with the old
  // text, and a listener would show it.
  expect(heard.filter(({ new: row }) => row.deleted_at && row.body)).toEqual([])
  expect(last().every(row => row!.body === '')).toBe(true)
})

test('a message hidden for me stays for the other', async () => {
  const { id } = await say(ann, { body: 'Only for Bob to forget' })
  const hide = (person: Somebody, p_messages: string[]) => person.db.rpc('hide_messages', { p_messages })
  expect(await word(hide(eve, [id]))).toBe('no_subject')
  // The same id 101 times is too many: entries are counted, not different messages.
  expect(await word(hide(bob, Array(101).fill(id)))).toBe('too_many')
  // An unknown id beside a known one is passed over. Eve's list had nothing she could see, and
  // that was refused.
  expect(await word(hide(bob, [id, crypto.randomUUID()]))).toBeNull()
  // The three places where the text could still show: the chat's history, the search and the
  // preview in the list of chats. For Ann the preview is this text because it is the newest
  // message.
  const sees = async ({ db }: Somebody) => [
    (await good(db.from('messages').select('id').eq('id', id))).length,
    (await good(db.rpc('search_messages', { p_query: 'to forget', p_limit: 40 }))).length,
    (await good(db.rpc('list_conversations')))[0].preview === 'Only for Bob to forget',
  ]
  expect(await sees(bob)).toEqual([0, 0, false])
  expect(await sees(ann)).toEqual([1, 1, true])
})

test('three reactions a person', async () => {
  const { id } = await say(ann, {})
  const react = (emoji: string, more = {}) =>
    bob.db.from('message_reactions').insert({ message_id: id, user_id: bob.id, emoji, ...more })
  for (const emoji of ['👍', '🔥', '🎉']) expect(await word(react(emoji))).toBeNull()
  // A repeated reaction is reported as a duplicate although three are there already, so it isn't
  // mistaken for a fourth.
  expect((await react('👍')).error?.code).toBe('23505')
  expect(await word(react('😂'))).toBe('too_many_reactions')
  expect((await react('😂', { user_id: ann.id })).error?.code).toBe('42501')
  // Bob's reactions are removed before each try, so that neither the limit of three nor a
  // duplicate can be the reason for a refusal.
  const other = async (emoji: string, sticker?: string) => {
    await bob.db.from('message_reactions').delete().match({ message_id: id, user_id: bob.id })
    return (await react(emoji, { sticker })).error?.code
  }
  for (const emoji of ['❤️', '1️⃣', '👩🏽‍🚀', '🏴󠁧󠁢󠁳󠁣󠁴󠁿', '🇰🇿', '☺️']) expect(await other(emoji)).toBeUndefined()
  // A bare digit and a lone joiner are parts of emoji but none by themselves. Were text let
  // through, a reaction could carry a message.
  for (const emoji of ['Call me', '1', '', '\u200d', '👍 ok']) expect(await other(emoji)).toBe('23514')
  expect(await other('🎞', 'gif/616263')).toBeUndefined()
  expect(await other('😂', 'u/0b5c1f4e-8a50-4a8e-9d0c-3f1f0a3f6d11')).toBeUndefined()
  // The same emoji passes with the name of a sticker, so it is the sentence that is refused.
  expect(await other('😂', 'Call me at noon')).toBe('23514')
  expect(await other('😂', 'cats/laugh')).toBeUndefined()
  expect(await word(eve.db.from('message_reactions').insert({ message_id: id, emoji: '👍' }))).toBe(
    'no_subject',
  )
})

test('search takes %, _, \\ and * for letters, and case for nothing', async () => {
  // The texts come in pairs that a wildcard would confuse: `0%` as a pattern would also find 1000,
  // and `e_c` would also find snakeXcase.
  for (const body of [
    'Привет 100%',
    'Привет 1000',
    'snake_case',
    'snakeXcase',
    'back\\slash',
    'five *stars*',
    'Еще елки',
  ])
    await say(ann, { body })
  const search = async (p_query: string) =>
    (await good(bob.db.rpc('search_messages', { p_query, p_limit: 40 }))).map(
      (hit: { body: string }) => hit.body,
    )
  // The newest comes first: 1000 was sent after 100%.
  expect(await search('привет')).toEqual(['Привет 1000', 'Привет 100%'])
  expect(await search('0%')).toEqual(['Привет 100%'])
  // Besides case, ё and е count as the same letter, whichever of the two was typed.
  expect(await search('ещЁ ёлки')).toEqual(['Еще елки'])
  expect(await search('e_c')).toEqual(['snake_case'])
  expect(await search('k\\s')).toEqual(['back\\slash'])
  // This goes through a filter of the REST interface, where `*` usually stands for `%`. Here `%`
  // stays a wildcard and `*` has to be a letter: otherwise `%e*c%` would find both snake_case and
  // snakeXcase.
  const inChat = (pattern: string) => good(bob.db.from('messages').select('body').ilike('body', pattern))
  expect(await inChat('%*stars*%')).toEqual([{ body: 'five *stars*' }])
  expect(await inChat('%e*c%')).toEqual([])
})

test('the richest reads of the client are answered at once', async () => {
  const media = 'storage_path, mime_type, width, height, duration_ms, file_name, poster_path, size_bytes'
  const bots = ', reply_markup, via_bot, via:via_bot(velmo_id), forward_comment, stickers'
  const imported = ', imported_from, imported_author, imported_mine, imported_as'
  const person = '(display_name, avatar_color, avatar_path, name_color)'
  const history =
    `id, body, sender_id, created_at, message_type, reply_to, edited_at, profiles:sender_id${person}` +
    `, message_attachments(${media}, position), message_reactions(emoji, user_id, sticker)` +
    ', forwarded_from, forwarded_name, forwarded:forwarded_from(display_name, name_color), comments_count, comments_off' +
    ', message_stats(views), sticker_emoji, topic_id, suggested_name, expires_at, view_once, reply_quote, sticker_sound' +
    `${bots}${imported}, effect`
  const { id } = await say(ann, { body: 'Rich' })
  await good(bob.db.from('message_reactions').insert({ message_id: id, emoji: '👍' }).select('emoji'))
  const page = await good(
    bob.db
      .from('messages')
      .select(history)
      .eq('conversation_id', chat)
      .is('deleted_at', null)
      .order('created_at', { ascending: false })
      .limit(60),
  )
  // The newest comes first, so this is the message just sent. A single related row that is missing
  // is null, while a list without entries is empty, and the client has to be able to rely on the
  // difference.
  expect(page[0]).toMatchObject({
    id,
    profiles: { display_name: 'Annie', name_color: null },
    message_reactions: [{ emoji: '👍', user_id: bob.id, sticker: null }],
    message_attachments: [],
    message_stats: null,
    forwarded: null,
    via: null,
  })
  const found =
    'id, body, created_at, conversation_id, sender_id, profiles:sender_id(display_name), conversations!inner(title, kind, avatar_path)'
  const [hit] = await good(bob.db.from('messages').select(found).eq('id', id))
  expect(hit).toMatchObject({ conversations: { kind: 'dm', title: null } })
  const since = '2020-01-01T00:00:00+00:00'
  // What a client asks after it was away: whatever was edited or deleted since. Nothing is edited
  // or deleted in this test, so it counts on those before it.
  const changes = bob.db
    .from('messages')
    .select('id, edited_at, deleted_at')
    .eq('conversation_id', chat)
    .gte('created_at', since)
    .or(`edited_at.gt.${since},deleted_at.gt.${since}`)
    .limit(200)
  expect((await good(changes)).length).toBeGreaterThan(0)
})

test('whatever names a message is found by it, since long chats are deleted as a whole', async () => {
  // Postgres doesn't index the referring side of a foreign key by itself, and without an index
  // each deleted message means a search through that whole table. This lists the tables where no
  // index begins with the referring column. `indkey` counts from 0 and `conkey` from 1, so both
  // name the first column.
  const searched = await server.own(query =>
    query(`select k.conrelid::regclass as place from pg_constraint k
      where k.contype = 'f' and k.confrelid = 'messages'::regclass
        and not exists (select from pg_index i where i.indrelid = k.conrelid and i.indkey[0] = k.conkey[1])`),
  )
  expect(searched).toEqual([])
})

test('eight people writing at once give one order, with none missing or double', async () => {
  const people = await Promise.all(Array.from({ length: 8 }, (_, n) => server.join(`writer${n}`)))
  // Comes before the group is made, so that all of them can be added to it.
  await Promise.all(people.map(({ db }) => db.rpc('set_group_invites', { p_value: 'everyone' })))
  const ids = people.map(({ id }) => id)
  const room = (await good(people[0]!.db.rpc('create_group', { p_title: 'Crowd', p_member_ids: ids }))).id
  const filter = `conversation_id=eq.${room}`
  const { heard } = await listen(people[7]!, `kiv:messages:${room}:1`, {
    event: 'INSERT',
    table: 'messages',
    filter,
  })
  const each = 150
  // Each writer waits for their own message before the next, while the eight run side by side, so
  // the messages compete across people.
  await Promise.all(
    people.map(async ({ db, id }) => {
      for (let n = 0; n < each; n++) {
        const { error } = await db
          .from('messages')
          .insert({ conversation_id: room, sender_id: id, body: `${n}` })
        if (error) throw error
      }
    }),
  )
  const pages: { id: string; created_at: string }[] = []
  // Each page goes on before the oldest time of the last one. The comparison is strict, so of two
  // messages with the same time at the edge of a page one would be lost. 1,200 messages fill
  // twelve pages, and the empty thirteenth ends the loop.
  for (let before = '3000-01-01T00:00:00Z'; ; before = pages.at(-1)!.created_at) {
    const page = await good(
      people[0]!.db
        .from('messages')
        .select('id, created_at')
        .eq('conversation_id', room)
        .lt('created_at', before)
        .order('created_at', { ascending: false })
        .limit(100),
    )
    if (!page.length) break
    pages.push(...page)
  }
  // `reverse` turns `pages` itself round, from newest first to oldest first. The set of times
  // below doesn't depend on the order.
  const order = pages.reverse().map(({ id }) => id)
  expect(order).toHaveLength(8 * each)
  // As many different times as messages: this is what makes paging by time complete.
  expect(new Set(pages.map(({ created_at }) => created_at)).size).toBe(8 * each)
  await until(() => heard.length >= 8 * each)
  // The live events must come in the order of the history too, or a client that adds them as they
  // arrive would show another order than after a reload.
  expect(heard.map(({ new: row }) => row.id)).toEqual(order)
})
