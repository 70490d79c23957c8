import { afterAll, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer } from './testing'

let server: TestServer
let ann: Somebody
let chat: string
beforeAll(async () => {
  server = await startTestServer()
  ann = await server.join('annie')
  chat = await good(ann.db.rpc('saved_chat'))
  const rows = ['a, b', 'say "hi"', 'back\\slash', '(x)', 'plain'].map(body => ({
    conversation_id: chat,
    body,
  }))
  await good(ann.db.from('messages').insert(rows).select('id'))
})
afterAll(() => server.close())

const messages = (columns = 'body', options = {}) => ann.db.from('messages').select(columns, options)
const bodies = async (call: PromiseLike<{ data: unknown; error: unknown }>) =>
  ((await good(call)) as { body: string }[]).map(({ body }) => body)

test('filters take values as they are, whatever letters they hold', async () => {
  for (const body of ['a, b', 'say "hi"', 'back\\slash', '(x)']) {
    expect(await bodies(messages().eq('body', body))).toEqual([body])
    expect(await bodies(messages().in('body', [body, 'none']))).toEqual([body])
  }
  const either = messages().or('body.eq."a, b",and(body.eq."(x)",edited_at.is.null),body.eq."say \\"hi\\""')
  expect(await bodies(either.order('created_at'))).toEqual(['a, b', 'say "hi"', '(x)'])
  expect(await bodies(messages().neq('body', 'plain').not('body', 'ilike', '%a%'))).toEqual(['(x)'])
  expect(await bodies(messages().eq('body', "' or true --"))).toEqual([])
})

test('one row, none, and how many', async () => {
  const one = await messages().eq('body', 'plain').single()
  expect(one.data).toEqual({ body: 'plain' })
  expect((await messages().eq('body', 'none').maybeSingle()).error).toBeNull()
  expect((await messages().eq('body', 'none').single()).error?.code).toBe('PGRST116')
  expect((await messages('*', { count: 'exact', head: true }).eq('conversation_id', chat)).count).toBe(5)
  expect(await bodies(messages().order('created_at', { ascending: false }).range(1, 2))).toEqual([
    '(x)',
    'back\\slash',
  ])
})

test('wrong names are told apart', async () => {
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
