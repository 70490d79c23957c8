/*
 * Runs the message calls of the api against a started backend, as Ann and Bob, who share one
 * direct chat for the whole run. Some tests make a group or a chat of their own; the others write
 * into the shared chat, so what earlier ones stored is still there when they begin. The server
 * object plays the troubles: lost answers, delays, hidden functions and columns, cut sockets. The
 * hook after each test ends those and restores the flags and mocks, but stored rows stay.
 */
import { afterAll, afterEach, beforeAll, expect, it, vi } from 'vitest'
import type { MessagePatch } from '@/lib/messenger/areas/messages'
import type { MessageView } from '@/lib/messenger/records/message'
import { good, until } from '../../../../../server/testing'
import { flags, restoreFlags } from './core/flags'
import { type RemotePerson, type RemoteServer, startRemote } from './core/testing'

let server: RemoteServer
let ann: RemotePerson
let bob: RemotePerson
let chat: string
beforeAll(async () => {
  server = await startRemote()
  await server.limit('messages', 10_000)
  ;[ann, bob] = [await server.join('annie', 'Ann Lee'), await server.join('bobby', 'Bob Hill')]
  // Ann creates groups with Bob in them from the start, so his setting for group invites is opened
  // before the tests run.
  await good(bob.db.rpc('set_group_invites', { p_value: 'everyone' }))
  chat = await ann.api.openDm(bob.id)
})
afterAll(() => server.close())
afterEach(() => {
  server.heal()
  restoreFlags()
  vi.restoreAllMocks()
})

const bodies = (messages: MessageView[]) => messages.map(({ body }) => body)
/**
 * What others do before a channel is joined could pass unheard, so tests wait here before they
 * act. A client without channels passes at once, because `every` is true of an empty list; open
 * the watch first.
 */
const joined = ({ db }: RemotePerson) =>
  until(() => db.getChannels().every(({ state }) => state === 'joined'))

it('never ends a page between messages of one time, and has them all once and in order', async () => {
  const group = (await ann.api.createGroup('Old backend', [bob.id])).id
  // One that doesn't give each message a time of its own: seven share each minute.
  await server.own(async query => {
    // Rows may share a time once this index is gone. In the replica role Postgres doesn't fire
    // ordinary triggers, so the rows keep the times given here; `set local` ends with the
    // transaction.
    await query('drop index messages_time_key')
    await query('set local session_replication_role = replica')
    // `n / 7` divides whole numbers: 1 to 6 fall into minute 0, 7 to 13 into minute 1, and 399 and
    // 400 are left for minute 57.
    const sql = `insert into messages (conversation_id, sender_id, body, created_at)
      select $1, $2, n::text, '2026-01-01T00:00Z'::timestamptz + (n / 7) * interval '1 minute' from generate_series(1, 400) n`
    await query(sql, [group, ann.id])
  })
  const newest = await bob.api.listMessages(group)
  const pages = [newest]
  // The time of the oldest message so far is the next cursor, and an empty page ends the walk. If
  // a page broke off inside a minute, a cursor that goes by time would pass over the rest of that
  // minute.
  while (pages[0]!.length)
    pages.unshift(await bob.api.listMessages(group, { before: pages[0]![0]!.createdAt }))
  const all = pages.flat()
  // 400 different bodies mean that none is missing; the length of 400 means that none came twice.
  expect(new Set(bodies(all)).size).toBe(400)
  expect(all).toHaveLength(400)
  // Time and id joined into one text sort by time first and by id second, so the order within a
  // shared minute is checked as well.
  const places = all.map(({ createdAt, id }) => createdAt + id)
  expect(places).toEqual(places.toSorted())

  // Index 200 lies in minute 28, which takes up indexes 195 to 201, so this message has neighbours
  // of its own time on both sides. The page after it has to start in a later minute.
  const middle = all[200]!
  const around = await bob.api.listMessages(group, { around: middle.id })
  const later = await bob.api.listMessages(group, { after: middle.createdAt })
  // The page around a message must be an unbroken stretch of the full list, wherever it begins.
  const from = all.findIndex(({ id }) => id === around[0]!.id)
  expect(around.map(({ id }) => id)).toEqual(all.slice(from, from + around.length).map(({ id }) => id))
  expect([around.length >= 300, later[0]!.createdAt > middle.createdAt, later.length >= 100]).toEqual([
    true,
    true,
    true,
  ])
  // An id that no message has gives a page as long as the newest one, not an error.
  expect(await bob.api.listMessages(group, { around: crypto.randomUUID() })).toHaveLength(newest.length)

  // A large clean-up is told as a whole.
  const since = new Date(Date.now() - 60_000).toISOString()
  await server.own(query =>
    query("update messages set deleted_at = app.now(), body = '' where conversation_id = $1", [group]),
  )
  expect(await bob.api.listChanges(group, since, all[0]!.createdAt)).toHaveLength(400)
})

it('opens a post with more reactions than an answer holds, and counts them itself on an older backend', async () => {
  const group = (await ann.api.createGroup('Lively', [bob.id])).id
  const { id } = await ann.api.sendMessage(group, 'Look')
  for (const [person, emoji, sticker] of [
    [ann, '🔥', null],
    [bob, '👍', null],
    [bob, '🦊', 'fox/1'],
  ] as const)
    await person.api.toggleReaction(id, emoji, true, sticker)
  // A hundred people are made right in the tables and give a 👍 each; with Bob's own that makes the
  // 101 expected below.
  await server.own(query =>
    query(
      `with crowd as (
        insert into app.people (velmo_id, display_name) select 'fan' || n, 'Fan' from generate_series(1, 100) n returning id
      ) insert into message_reactions (message_id, user_id, emoji, conversation_id) select $1, id, '👍', $2 from crowd`,
      [id, group],
    ),
  )
  const read = async () => (await bob.api.listMessages(group)).at(-1)!.reactions
  // The post has 103 reactions by now. Listed one by one they would not fit into so small an
  // answer, so the right counts show that nothing was cut off.
  await server.limit('answer_bytes', 4000)
  const counted = await read()
  expect(counted).toEqual([
    { emoji: '🔥', sticker: null, count: 1, mine: false },
    { emoji: '👍', sticker: null, count: 101, mine: true },
    { emoji: '🦊', sticker: 'fox/1', count: 1, mine: true },
  ])
  await server.limit('answer_bytes', 4_194_304)
  // Without this column the counts have to be made from the single reactions. Sets are compared
  // because the order of the emojis may then differ.
  server.hide('reaction_counts of messages')
  expect(new Set(await read())).toEqual(new Set(counted))
})

it('stores a message once, whatever becomes of the answers', async () => {
  // Every second insert loses its answer after the fact, so the sender can't know that the message
  // is stored. Trying again must not make a second one, which Bob's list shows.
  server.fail({ on: 'POST /sb/rest/v1/messages', every: 2, loseAnswer: true })
  const sent = []
  for (const body of ['1', '2', '3', '4', '5']) sent.push(await ann.api.sendMessage(chat, body))
  expect(sent.map(({ body, mine, status }) => [body, mine, status])).toEqual(
    ['1', '2', '3', '4', '5'].map(body => [body, true, 'sent']),
  )
  expect(bodies(await bob.api.listMessages(chat))).toEqual(['1', '2', '3', '4', '5'])
  server.heal()
  // The last argument is the id to send under. It is taken already, so the stored message comes
  // back with its body '1', and 'Once more' is not written.
  const again = await ann.api.sendMessage(chat, 'Once more', null, null, null, null, sent[0]!.id)
  expect([again.id, again.body]).toEqual([sent[0]!.id, '1'])
  server.fail({ on: 'rpc/delete_message', loseAnswer: true })
  await ann.api.deleteMessage(again.id)
  expect(bodies(await bob.api.listMessages(chat))).toEqual(['2', '3', '4', '5'])
  // A deleted message still holds its id, so sending it again doesn't bring the text back.
  expect((await ann.api.sendMessage(chat, '1', null, null, null, null, again.id)).body).toBe('')
})

it('sends without what an older backend lacks, and asks it only once', async () => {
  const { id } = await bob.api.sendMessage(chat, 'Which way up?')
  server.hide('reply_quote of messages')
  const reply = await ann.api.sendMessage(chat, 'That way', id, null, ' way up ')
  expect(reply).toMatchObject({ body: 'That way', replyToId: id, replyQuote: null })
  // The refusal must be put down to the one column that is missing; the other two abilities stay
  // on.
  expect([flags.quoteColumn, flags.colorEffects, flags.clientMessageIds]).toEqual([false, true, true])
  await ann.api.listMessages(chat)

  // The listing before this line may still run into the missing column once. From here on the spy,
  // which passes calls on to the real `fetch`, must see no failed answer.
  const answered = vi.spyOn(globalThis, 'fetch')
  await ann.api.listMessages(chat)
  await ann.api.sendMessage(chat, 'Or not', id, null, 'way')
  const answers = await Promise.all(answered.mock.results.map(({ value }) => value as Promise<Response>))
  expect(answers.map(({ ok }) => ok)).not.toContain(false)
})

it('takes nothing for deleted or edited that may not be', async () => {
  const group = (await ann.api.createGroup('Trip', [bob.id])).id
  const { id } = await ann.api.sendMessage(group, 'Mine')
  const path = `${group}/1-a.jpg`
  const photo = new Blob(['x'], { type: 'image/jpeg' })
  await good(ann.db.storage.from('attachments').upload(path, photo))
  // Some backends let everybody try: the row rules then change nothing, without an error.
  await server.own(async query => {
    await query('grant update on messages to authenticated')
    // Gives the message a file, so that a deletion which is refused has something it could wrongly
    // take along. The last line of the test finds the file still stored.
    await query(
      "insert into message_attachments (message_id, storage_path, mime_type) values ($1, $2, 'image/jpeg')",
      [id, path],
    )
  })
  await expect(bob.api.deleteMessage(id)).rejects.toMatchObject({ message: 'not_admin', status: 400 })
  // With the function hidden, an edit that changes no row must end in the error of the missing
  // function instead of passing for done.
  server.hide('edit_message()')
  await expect(bob.api.editMessage(id, 'Yours')).rejects.toMatchObject({ code: 'PGRST202' })
  expect(bodies(await bob.api.listMessages(group))).toContain('Mine')
  expect((await ann.db.storage.from('attachments').list(group)).data).toHaveLength(1)
})

it('tells an open chat what others do, and that it has missed something', async () => {
  const [came, changed, reacted, read, resync, ready] = Array.from({ length: 6 }, () => vi.fn())
  const stop = ann.api.watchMessages(chat, came!, changed, reacted, read, resync, ready)
  await until(() => ready!.mock.calls.length === 1)
  await joined(ann)
  const { id } = await bob.api.sendMessage(chat, 'Hello')
  await bob.api.editMessage(id, 'Hello there')
  await bob.api.toggleReaction(id, '👍', true)
  // Setting a reaction that is already set tells nobody: the three toggles here lead to two
  // events, one added and one removed.
  await bob.api.toggleReaction(id, '👍', true)
  await bob.api.toggleReaction(id, '👍', false)
  await bob.api.markRead(chat)
  await bob.api.deleteMessage(id)
  // The edit and the deletion both arrive as changes, so two of them are awaited. Counting calls
  // keeps the checks below from running before the last event is in.
  await until(() => changed!.mock.calls.length === 2 && reacted!.mock.calls.length === 2)
  await until(() => read!.mock.calls.length > 0 && came!.mock.calls.length === 1)
  expect(came!.mock.calls[0]![0]).toMatchObject({ id, body: 'Hello', senderName: 'Bob Hill', mine: false })
  const changes = changed!.mock.calls.map(([patch]): MessagePatch => patch)
  expect(changes.map(({ body, deleted }) => [body, deleted])).toEqual([
    ['Hello there', false],
    ['', true],
  ])
  const event = { messageId: id, emoji: '👍', sticker: null, userId: bob.id }
  expect(reacted!.mock.calls).toEqual([[{ ...event, added: true }], [{ ...event, added: false }]])

  const sql =
    'insert into messages (conversation_id, sender_id, body, forwarded_name) values ($1, $2, $3, $4)'
  await server.own(async query => {
    // The person is set for this transaction alone, as the third argument `true` says. Writing
    // past the api keeps it from taking the sign off the name on the way in; what arrives live has
    // to be plain 'Eve'.
    await query("select set_config('velmo.person', $1, true)", [bob.id])
    await query(sql, [chat, bob.id, 'Listen', 'Eve\u202E'])
  })
  await until(() => came!.mock.calls.length === 2)
  expect(came!.mock.calls[1]![0]).toMatchObject({ body: 'Listen', forwardedName: 'Eve' })

  const mine = await ann.api.sendMessage(chat, 'For my eyes')
  // Hiding a message for oneself reaches one's own open chat as a deletion.
  await ann.api.hideMessages([mine.id])
  await until(() => changed!.mock.calls.some(([patch]) => patch.id === mine.id && patch.deleted))
  // After a break the watcher hears that it may have missed something, but `ready` is not called a
  // second time.
  server.cutSockets()
  await until(() => resync!.mock.calls.length === 1)
  expect(ready).toHaveBeenCalledOnce()
  stop()
})

it('tells of a message before what became of it, however long its parts take', async () => {
  const carla = await server.join('carla')
  const direct = await ann.api.openDm(carla.id)
  const heard: string[] = []
  const stop = ann.api.watchMessages(
    direct,
    () => heard.push('came'),
    ({ deleted }) => heard.push(deleted ? 'went' : 'changed'),
    ({ added }) => heard.push(added ? 'reaction' : 'no reaction'),
  )
  await joined(ann)
  // Holds back the look-up of the sender's profile for half a second. The later events reach Ann
  // meanwhile and have to wait until the message itself is told.
  server.fail({ on: 'GET .*profiles', delayMs: 500 })
  const { id } = await carla.api.sendMessage(direct, 'Hello')
  await carla.api.editMessage(id, 'Hello there')
  await carla.api.toggleReaction(id, '👍', true)
  await carla.api.deleteMessage(id)
  await until(() => heard.length === 5)
  // Four calls lead to five events, because deleting the message also takes its reaction away, and
  // that comes last.
  expect(heard).toEqual(['came', 'changed', 'reaction', 'went', 'no reaction'])
  stop()
})

it('finds names with an underscore, and nothing for signs that stand for any text or by the id of a sticker', async () => {
  await ann.api.sendMessage(chat, 'Ask ben_hill, he is 100% sure')
  await ann.api.sendSticker(chat, 'velmi-cloud/facepalm')
  const found = async (query: string) => [
    (await bob.api.searchInChat(chat, query)).length,
    (await bob.api.searchMessages(query)).length,
  ]
  // In patterns `%` and `_` stand for any text and any character, and PostgREST reads `*` like
  // `%`. Taken as such they would find nearly everything; taken as written, '%_' and '**' find
  // nothing. 'facepalm' stands in a sticker's id alone.
  const all = () => Promise.all(['ben_hill', '100%', '%_', '**', 'facepalm'].map(found))
  expect(await all()).toEqual([
    [1, 1],
    [1, 1],
    [0, 0],
    [0, 0],
    [0, 0],
  ])
  // An older server doesn't know where to search.
  const json = { code: 'PGRST202', message: 'Could not find the function' }
  // The first request fails as if no function took these arguments. `times: 1` lets the next one
  // through, so the search has to try again in another form.
  server.fail({ on: 'POST .*search_messages', times: 1, answer: { status: 404, json } })
  expect(await bob.api.searchMessages('ben_hill', { kinds: ['dm'], conversationIds: [] })).toHaveLength(1)
  // Now the function is gone altogether, and the way around it must give the very same numbers.
  server.hide('search_messages()')
  expect(await all()).toEqual([
    [1, 1],
    [1, 1],
    [0, 0],
    [0, 0],
    [0, 0],
  ])
})

it('has the cards of links that are known, and asks for no secret', async () => {
  const cards = [
    'https://example.com/article',
    'https://example.com/missing',
    'ftp://example.com',
    'https://a.b/?token=1',
  ]
  // A page without a card, a scheme other than the web's and an address with a token all give
  // null. A rejection of any one would fail the whole `Promise.all`.
  expect(await Promise.all(cards.map(ann.api.linkPreview))).toMatchObject([
    { title: 'How bees find their way home', siteName: 'Example News' },
    null,
    null,
    null,
  ])
})
