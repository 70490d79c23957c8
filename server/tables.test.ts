/*
 * Sends reads, writes and function calls to a running server, mostly through the ordinary client
 * and with plain fetch where the HTTP status or headers matter. One server, one person and five
 * messages in her saved chat are made once and shared by the tests, which depend on their order:
 * the first two expect just those five rows, and later ones add more. A limit set on the server
 * stays until it is set again, so a test that lowers one affects those after it. The last two
 * tests leave HTTP out and open the copied database directly.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openDatabase } from './database'
import { good, type Somebody, startTestServer, type TestServer, until } from './testing'

let server: TestServer
let ann: Somebody
let chat: string
beforeAll(async () => {
  server = await startTestServer()
  ann = await server.join('annie')
  chat = await good(ann.db.rpc('saved_chat'))
  // Comma, quote, backslash and parenthesis all mean something in the filter syntax, so each has a
  // body of its own. Tests that sort by created_at expect the order of this list.
  const rows = ['a, b', 'say "hi"', 'back\\slash', '(x)', 'plain'].map(body => ({
    conversation_id: chat,
    body,
  }))
  await good(ann.db.from('messages').insert(rows).select('id'))
})
afterAll(() => server.close())

/**
 * The client sends nothing until the call is awaited, so tests can go on adding filters, an order
 * or a range to what this returns.
 */
const messages = (columns = 'body', options = {}) => ann.db.from('messages').select(columns, options)
const bodies = async (call: PromiseLike<{ data: unknown; error: unknown }>) =>
  ((await good(call)) as { body: string }[]).map(({ body }) => body)

test('filters take values as they are, whatever letters they hold', async () => {
  for (const body of ['a, b', 'say "hi"', 'back\\slash', '(x)']) {
    expect(await bodies(messages().eq('body', body))).toEqual([body])
    expect(await bodies(messages().in('body', [body, 'none']))).toEqual([body])
  }
  // The client passes this text on as it is, so the values need their own quotes: without them the
  // comma in "a, b" would end the condition. The doubled backslashes leave \" in the text that is
  // sent.
  const either = messages().or('body.eq."a, b",and(body.eq."(x)",edited_at.is.null),body.eq."say \\"hi\\""')
  expect(await bodies(either.order('created_at'))).toEqual(['a, b', 'say "hi"', '(x)'])
  // The first filter drops 'plain'. Of the other four, all but '(x)' contain an a.
  expect(await bodies(messages().neq('body', 'plain').not('body', 'ilike', '%a%'))).toEqual(['(x)'])
  expect(await bodies(messages().eq('body', "' or true --"))).toEqual([])
})

test('one row, none, and how many', async () => {
  const one = await messages().eq('body', 'plain').single()
  expect(one.data).toEqual({ body: 'plain' })
  expect((await messages().eq('body', 'none').maybeSingle()).error).toBeNull()
  expect((await messages().eq('body', 'none').single()).error?.code).toBe('PGRST116')
  // With head there are no rows in the answer, and the client takes the count from the
  // content-range header.
  expect((await messages('*', { count: 'exact', head: true }).eq('conversation_id', chat)).count).toBe(5)
  // Both ends of a range count, from 0: newest first the bodies are plain, (x), back\slash and so
  // on, so 1 to 2 gives the second and third.
  expect(await bodies(messages().order('created_at', { ascending: false }).range(1, 2))).toEqual([
    '(x)',
    'back\\slash',
  ])
})

test('wrong names are told apart', async () => {
  // The codes come partly from the gateway, such as PGRST204 for an unknown column in a write, and
  // partly from Postgres, such as 22P02 for text that is no uuid. The table app.people does exist,
  // yet asking for it gets the same code as a name that doesn't.
  const cases: [string, PromiseLike<{ error: { code: string } | null }>][] = [
    ['42703', messages('id, nonsense')],
    ['42703', messages().eq('nonsense', 1)],
    ['42703', messages().order('nonsense')],
    ['PGRST100', messages('id, body"; drop table messages')],
    ['PGRST200', messages('id, person_notes(note)')],
    ['PGRST201', messages('id, profiles(display_name)')],
    ['PGRST204', ann.db.from('messages').insert({ nonsense: 1 })],
    ['PGRST205', ann.db.from('nonsense').select()],
    ['PGRST205', ann.db.from('people').select()],
    ['PGRST202', ann.db.rpc('open_dm', { p_nonsense: 1 })],
    ['PGRST202', ann.db.rpc('open_dm')],
    ['PGRST202', ann.db.rpc('my_message', { message: chat })],
    ['22P02', messages().eq('id', 'no uuid')],
    ['42501', ann.db.from('conversations').insert({ kind: 'group' })],
  ]
  for (const [code, call] of cases) expect((await call).error?.code).toBe(code)
})

/**
 * A plain request, for selects whose status alone counts. As init is spread last, headers given in
 * it would replace the authorization.
 */
const status = async (path: string, init: RequestInit = {}) =>
  (
    await fetch(`${server.url}/sb/rest/v1/${path}`, {
      headers: { authorization: `Bearer ${ann.token}` },
      ...init,
    })
  ).status

test('no request asks for more than a page needs', async () => {
  const members = 'conversation_members(user_id, profiles:user_id(display_name))'
  expect(await good(ann.db.from('conversations').select(`id, ${members}`))).toMatchObject([
    { id: chat, conversation_members: [{ user_id: ann.id, profiles: { display_name: 'Annie' } }] },
  ])
  expect(await status('messages?select=id,conversations(id,messages(id))')).toBe(400)
  const one = 'profiles:sender_id(id)'
  // Two replies and a profile inside each other are accepted; one more reply around them is
  // refused.
  expect(await status(`messages?select=id,replied:reply_to(replied:reply_to(${one}))`)).toBe(200)
  expect(
    await status(`messages?select=id,replied:reply_to(replied:reply_to(replied:reply_to(${one})))`),
  ).toBe(400)

  expect(await status('messages?select=body,again:body!left')).toBe(400)
  expect(await status('messages?select=a:reply_to(id),b:reply_to!x(id)')).toBe(400)

  await server.limit('rows', 2)
  expect(await good(messages().limit(100))).toHaveLength(2)
  await server.limit('answer_bytes', 20)
  expect((await messages()).error?.code).toBe('54000')
  // The rows that a write sends back fall under the same limit on bytes as those of a read.
  const stored = ann.db
    .from('messages')
    .insert({ conversation_id: chat, body: 'Too long an echo' })
    .select('*')
  expect((await stored).error?.code).toBe('54000')
  // The server is shared, so the limit has to be lifted again before the next test.
  await server.limit('answer_bytes', 1_000_000)
})

test('what is counted of a row comes by its name alone, and a long answer is packed', async () => {
  const note = { conversation_id: chat, body: 'x'.repeat(8000) }
  const counted = await good(ann.db.from('messages').insert(note).select('body, reaction_counts').single())
  expect(counted).toEqual({ body: note.body, reaction_counts: null })
  const headers = { authorization: `Bearer ${ann.token}` }
  const ask = (select: string) => fetch(`${server.url}/sb/rest/v1/messages?select=${select}`, { headers })
  expect((await (await ask('*')).json())[0]).not.toHaveProperty('reaction_counts')
  // The limit of 2 rows from the test before still holds, and two notes make a much shorter answer
  // than the ten that are wanted here.
  await server.limit('rows', 100)
  for (let n = 0; n < 9; n++) await good(ann.db.from('messages').insert(note).select('id'))
  const [long, short] = [await ask('body'), await ask('id')]
  // Ten bodies of 8000 letters come packed, a list of ids doesn't. fetch unpacks the body by
  // itself but leaves the header readable.
  expect([long, short].map(answer => answer.headers.get('content-encoding'))).toEqual(['gzip', null])
  expect((await long.json()).at(-1)).toEqual({ body: note.body })
})

test('a read ends when its time is over or its asker has gone', async () => {
  // Counts the statements still at work whose text has slow_read in it. This query contains the
  // word too, hence the exclusion of its own backend.
  const running = async () =>
    (
      await server.own(query =>
        query(
          "select count(*) as n from pg_stat_activity where query like '%slow_read%' and state = 'active' and pid <> pg_backend_pid()",
        ),
      )
    )[0]!.n
  // Makes each row that is checked cost 20 seconds without hiding it, since the result of pg_sleep
  // is not null.
  await server.own(query =>
    query('create policy slow_read on messages as restrictive for select using (pg_sleep(20) is not null)'),
  )
  await server.limit('read_ms', 300)
  expect(await status('messages?select=id')).toBe(504)
  // Raised so that the next read can't end by the time limit, only because its asker gives up
  // after 200 ms.
  await server.limit('read_ms', 60_000)
  // The alias puts slow_read into the statement's text, where running looks for it.
  await expect(
    status('messages?select=id,slow_read:body', { signal: AbortSignal.timeout(200) }),
  ).rejects.toThrow()
  // 15 seconds are less than a single sleep of 20, so reaching 0 in time means that the statement
  // was stopped and didn't just finish.
  await until(async () => (await running()) === 0, 15_000)
  await server.own(query => query('drop policy slow_read on messages'))
})

test('whoever asks for much waits for themselves', async () => {
  const database = openDatabase(server.copy)
  const bob = await server.join('bobby')
  // The session's id is read from the token's middle part, which is JSON in base64url.
  const personOf = ({ id, token }: Somebody) => ({
    id,
    session: JSON.parse(Buffer.from(token.split('.')[1]!, 'base64url').toString()).session_id,
  })
  let done = 0
  const heavy = Array.from({ length: 12 }, () =>
    database.as(personOf(ann), query => query('select pg_sleep(0.1)')).then(() => done++),
  )
  // All twelve of Ann's calls are under way by now. Bob's must come back before even one of them,
  // at 0.1 seconds each, is done.
  await database.as(personOf(bob), query => query('select 1'))
  expect(done).toBe(0)
  await Promise.all(heavy)
  await database.close()
})

test('however many change one place at once, others have connections left', async () => {
  const database = openDatabase(server.copy)
  const crowd = await server.own(query =>
    query<{ id: string; session: string }>(
      `with people as (
        insert into app.people (velmo_id, display_name) select 'voter' || n, 'Voter' from generate_series(1, 12) n returning id
      ) insert into app.sessions (user_id) select id from people returning user_id as id, id as session`,
    ),
  )
  // Twelve people were made: one is left over to ask, and eleven vote under the same label, 'a
  // poll'.
  const [other, ...voters] = crowd
  let done = 0
  const votes = voters.map(voter =>
    database.as(voter, query => query('select pg_sleep(0.5)'), undefined, 'a poll').then(() => done++),
  )
  await database.as(other!, query => query('select 1'))
  expect(done).toBe(0)
  await Promise.all(votes)
  await database.close()
})
