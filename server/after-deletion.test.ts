// What was deleted stands nowhere any more: the whole database is looked through for its words.
import { afterAll, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer, until } from './testing'

let server: TestServer
let ann: Somebody
let bob: Somebody
let group: string
let news: string
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob] = await Promise.all([server.join('annie'), server.join('bobby')])
  await bob.db.rpc('set_group_invites', { p_value: 'everyone' })
  group = (await good(ann.db.rpc('create_group', { p_title: 'Room', p_member_ids: [bob.id] }))).id
  news = await server.makeChannel('News', bob, [ann])
  await server.own(query => query('update conversations set translate = true where id = $1', [group]))
  // Its program never asks, so that what it was told waits.
  const bot = await good(bob.db.functions.invoke('create-bot', { body: { name: 'Ear', handle: 'ear_bot' } }))
  await bob.db.rpc('update_my_bot', { p_bot: bot.id, p_patch: { privacy: false } })
  await ann.db.rpc('add_bot_admin', { p_conversation: group, p_bot: bot.id })
})
afterAll(() => server.close())

/** The tables that hold these words. */
const holders = (words: string) =>
  server.own(async query => {
    const tables = await query(
      "select format('%I.%I', schemaname, tablename) as name from pg_tables where schemaname in ('public', 'app')",
    )
    const each = tables.map(({ name }) => `select '${name}' as name from ${name} t where t::text ilike $1`)
    return (await query(`${each.join(' union ')} order by 1`, [`%${words}%`])).map(({ name }) => name)
  })

const write = async ({ db }: Somebody, row: object) =>
  (await good(db.from('messages').insert(row).select('id').single())).id as string

/** Bob answers, now and later, with the words in quotation marks. */
async function quote(message: string, words: string) {
  await write(bob, { conversation_id: group, body: 'Really?', reply_to: message, reply_quote: words })
  const later = { p_body: 'Still', p_send_at: await server.inTime(86_400_000) }
  await good(
    bob.db
      .rpc('schedule_message', { p_conversation: group, ...later, p_reply_to: message, p_quote: words })
      .then(({ error }) => ({ data: true, error })),
  )
}

const rid = ({ db }: Somebody, message: string) =>
  good(db.rpc('delete_message', { p_message: message }).then(done))
const done = ({ error }: { error: unknown }) => ({ data: true, error })

test.each([
  {
    what: 'a message',
    words: 'Purple walrus',
    async make(body: string) {
      const id = await write(ann, { conversation_id: group, body })
      await server.advance(6000)
      await until(async () => (await holders(body)).includes('public.message_translations'))
      return id
    },
    remove: (id: string) => rid(ann, id),
  },
  {
    what: 'a message whose time is up',
    words: 'Yellow heron',
    async make(body: string) {
      await ann.db.rpc('set_auto_delete', { p_conversation: group, p_seconds: 300 })
      const id = await write(ann, { conversation_id: group, body })
      await ann.db.rpc('set_auto_delete', { p_conversation: group, p_seconds: 0 })
      return id
    },
    remove: () => server.advance(301_000),
  },
  {
    what: 'a poll',
    words: 'Orange newt',
    make: (p_question: string): Promise<string> =>
      good(
        ann.db.rpc('create_poll', {
          p_conversation: group,
          p_question,
          p_options: [p_question, 'No'],
          p_anonymous: false,
          p_multiple: false,
          p_correct: null,
        }),
      ),
    remove: (id: string) => rid(ann, id),
  },
])('$what', async ({ words, make, remove }) => {
  const id = await make(words)
  await quote(id, words)
  expect(await holders(words)).toEqual(
    expect.arrayContaining(['public.messages', 'public.scheduled_messages']),
  )
  await remove(id)
  expect(await holders(words)).toEqual([])
})

test('a comment', async () => {
  const post = await write(bob, { conversation_id: news, body: 'Post' })
  const comment = async ({ db }: Somebody, row: object) =>
    (
      await good(
        db
          .from('post_comments')
          .insert({ message_id: post, ...row })
          .select('id')
          .single(),
      )
    ).id
  const id = await comment(ann, { body: 'Green lynx' })
  await comment(bob, { body: 'Where?', reply_to: id, reply_quote: 'lynx' })
  await ann.db.from('post_comments').delete().eq('id', id)
  expect(await holders('lynx')).toEqual([])
})
