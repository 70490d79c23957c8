/*
 * Checks planned messages from the planning to the moment when the other person can read them, or
 * until they fail with a reason. The tests share one server, a direct chat between Ann and Bob and
 * a group of Bob's, and move the server's clock instead of waiting. They build on each other and
 * must run in this order: a message that failed in the first still lies there in the second, and
 * the last one needs the message that the table of refusals leaves waiting.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openDatabase, type Row } from './database'
import { good, type Somebody, startTestServer, type TestServer, until, word } from './testing'

const minute = 60_000

let server: TestServer
let ann: Somebody
let bob: Somebody
let chat: string
let room: string
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob] = await Promise.all([server.join('annie'), server.join('bobby')])
  // Lets Bob put Ann into his group two lines below.
  await ann.db.rpc('set_group_invites', { p_value: 'everyone' })
  chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  room = (await good(bob.db.rpc('create_group', { p_title: 'Room', p_member_ids: [ann.id] }))).id
})
afterAll(() => server.close())

const inTime = (ms: number) => server.inTime(ms)
/**
 * Fields in more come last and win, so a caller can give an exact p_send_at, and then ms no longer
 * matters.
 */
const plan = async (p_body: string, ms: number, more: Row = {}) =>
  ann.db.rpc('schedule_message', {
    p_conversation: chat,
    p_body,
    p_send_at: await inTime(ms),
    p_items: [],
    p_reply_to: null,
    p_quote: null,
    p_topic: null,
    ...more,
  })
const manage = (person: Somebody, p_id: string, p_action: string, p_send_at: string | null = null) =>
  person.db.rpc('manage_scheduled_message', { p_id, p_action, p_send_at })
/**
 * Despite the name, failed messages are in the list too, until they are cancelled or sent.
 */
const waiting = async (person = ann): Promise<Row[]> =>
  good(
    person.db.from('scheduled_messages').select('id, body, status, error, conversation_id').order('send_at'),
  )
/**
 * Reads as Bob, so it shows what has reached the other person, not what Ann planned.
 */
const said = async (conversation: string) =>
  (
    await good(bob.db.from('messages').select('body').eq('conversation_id', conversation).order('created_at'))
  ).map(({ body }) => body)

test('forty messages that fell due while the server was off go out once, in order; one that may not says why', async () => {
  const texts = Array.from({ length: 39 }, (_, n) => `${n}`)
  // Ten milliseconds apart, so that the times themselves give an order to check.
  for (const [n, text] of texts.entries()) await good(plan(text, 2 * minute + n * 10))
  await good(plan('To the group', 2 * minute, { p_conversation: room }))
  expect(await waiting(bob)).toEqual([])
  // Ann is out of the group before the message to it falls due, so this one must fail with
  // no_right while the others go out.
  await ann.db.rpc('leave_group', { p_conversation: room })
  await server.own(query =>
    query('delete from conversation_members where conversation_id = $1 and user_id = $2', [room, ann.id]),
  )

  // The clock must move while the server is off, so this needs a connection that doesn't go
  // through it. The restart is started but not awaited yet: first the address must stop answering,
  // then the clock jumps, then the server may come back.
  const meanwhile = openDatabase(server.copy)
  const back = server.restart(1000)
  const isOff = () =>
    fetch(server.url).then(
      () => false,
      () => true,
    )
  await until(isOff)
  // Enough to make all forty due, yet well under the hour after which a message counts as late.
  await meanwhile.own(query => query("update app.clock set shift = shift + interval '12 minutes'"))
  await meanwhile.close()
  await back
  // Nobody writes more than thirty messages in ten seconds.
  await until(async () => (await said(chat)).length === 30)
  expect(await said(chat)).toEqual(texts.slice(0, 30))
  // Past the ten seconds, the nine that remain of the 39 may follow.
  await server.advance(11_000)
  expect(await said(chat)).toEqual(texts)
  expect(await waiting()).toMatchObject([{ body: 'To the group', status: 'failed', error: 'no_right' }])
  expect(await said(room)).not.toContain('To the group')
})

test('twelve for the same minute go out in the order they were planned, also after the server was off', async () => {
  const texts = Array.from({ length: 12 }, (_, n) => `At nine: ${n}`)
  const channel = await server.makeChannel('News', ann, [bob])
  for (const restarts of [false, true]) {
    // All twelve get the very same time, so the time alone can't order them. The second round
    // repeats it with a restart between planning and sending.
    const at = await inTime(2 * minute)
    for (const p_body of texts) {
      await good(plan(p_body, 0, { p_send_at: at }))
      const post = { p_conversation: channel, p_body, p_publish_at: at, p_items: [] }
      expect(await word(ann.db.rpc('schedule_post', post))).toBeNull()
    }
    // The message to the group that failed in the first test is still in the list, hence the
    // filter.
    expect((await waiting()).filter(({ status }) => status === 'pending').map(({ body }) => body)).toEqual(
      texts,
    )
    if (restarts) await server.restart(0)
    await server.advance(3 * minute)
    for (const place of [chat, channel]) expect((await said(place)).slice(-12)).toEqual(texts)
  }
})

test('none passes by one that met a full disk', async () => {
  const at = await inTime(2 * minute)
  for (const body of ['First', 'Second', 'Third']) await good(plan(body, 0, { p_send_at: at }))
  // Numbers stay taken when all else is undone: only the first try fails.
  await server.own(query =>
    query(`create sequence app.writes;
      create function app.fill_disk() returns trigger language plpgsql as $$ begin
        if nextval('app.writes') = 1 then raise sqlstate '53100'; end if;
        return new;
      end $$;
      create trigger a_full_disk before insert on messages for each row execute function app.fill_disk()`),
  )
  await server.advance(3 * minute)
  await until(async () => (await said(chat)).at(-1) === 'Third')
  // Cascade takes the trigger away along with its function, so later tests can write again.
  await server.own(query => query('drop function app.fill_disk cascade'))
  expect((await said(chat)).slice(-3)).toEqual(['First', 'Second', 'Third'])
})

test('what could not go out for an hour stays back until it gets a new time', async () => {
  // Clears what earlier tests left, so that the lists below hold this test's message alone.
  for (const { id } of await waiting()) await good(manage(ann, id, 'cancel'))
  const items = [{ path: `${chat}/1.jpg`, width: 4, height: 3 }]
  await ann.db.storage
    .from('attachments')
    .upload(`${chat}/1.jpg`, new Uint8Array([0xff, 0xd8, 0xff, 0xe0, 1]))
  await good(plan('Late', minute, { p_items: items }))
  // Makes the message two hours overdue without the server having had a chance to send it.
  await server.own(query => query("update scheduled_messages set send_at = send_at - interval '2 hours'"))
  // Three days later the failed message must still be there, and moving it must still work.
  await server.advance(3 * 24 * 60 * minute)
  const [late] = await waiting()
  expect(late).toMatchObject({ status: 'failed', error: 'late' })
  // Only its author may manage it: Bob is refused although the chat is his too. Ann then learns
  // that 20 seconds ahead is too soon, while a minute will do.
  expect(await word(manage(bob, late!.id, 'now'))).toBe('VE043')
  expect(await word(manage(ann, late!.id, 'move', await inTime(20_000)))).toBe('VE044')
  await good(manage(ann, late!.id, 'move', await inTime(minute)))
  expect(await waiting()).toMatchObject([{ status: 'pending', error: null }])
  await server.advance(2 * minute)
  expect([await waiting(), (await said(chat)).at(-1)]).toEqual([[], 'Late'])
})

// The refusal, how far ahead, and the fields that differ. Twenty seconds is too near and 367 days
// too far, while 45 seconds passes. That last row really plans a message, which the next test
// finds waiting.
test.each([
  ['VE044', 20_000, {}],
  ['VE044', 367 * 24 * 60 * minute, {}],
  ['VE041', minute, { p_body: ' ' }],
  ['topic_foreign', minute, { p_topic: crypto.randomUUID() }],
  ['no_access', minute, { p_conversation: crypto.randomUUID() }],
  ['files_gone', minute, { p_items: [{ path: 'elsewhere/1.jpg' }] }],
  [null, 45_000, {}],
])('planning is refused with %s', async (refusal, ms, more) => {
  expect(await word(plan('Words', ms, more))).toBe(refusal)
})

test('a hundred wait in a chat, and a press sends one of them at once', async () => {
  // With the limit at one, the message left by the table above already fills the chat.
  await server.limit('planned', 1)
  expect(await word(plan('Second', minute))).toBe('VE045')
  const id = (await waiting())[0]!.id
  await ann.db.from('blocks').insert({ blocked_id: bob.id })
  // A refused press must not use the message up: once the block is gone, the same id goes out.
  expect(await word(manage(ann, id, 'now'))).toBe('cannot_post')
  await ann.db.from('blocks').delete().eq('blocked_id', bob.id)
  await good(manage(ann, id, 'now'))
  expect([await waiting(), (await said(chat)).at(-1)]).toEqual([[], 'Words'])
})
