// What one person writes is read on the screens of others, which expect texts in lists and times that a browser knows.
import { afterAll, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer, word } from './testing'

let server: TestServer
let ann: Somebody
let bob: Somebody
let group: string
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob] = await Promise.all([server.join('annie'), server.join('bobby')])
  group = (await good(ann.db.rpc('create_group', { p_title: 'Room', p_member_ids: [] }))).id
})
afterAll(() => server.close())

test('lists hold texts alone', async () => {
  // The update reads the row back, so each check sees what was stored, not what was sent.
  const save = async (links: unknown) =>
    (await good(ann.db.from('profiles').update({ links }).eq('id', ann.id).select('links')))[0]!.links
  expect(await save([null, 'velmo.example'])).toEqual(['velmo.example'])
  // Postgres arrays must be rectangular, hence the null that fills the second row. Stored, the two
  // rows become one flat list of three texts.
  const lists = [
    ['a.example', 'b.example'],
    [null, 'c.example'],
  ]
  expect(await save(lists)).toEqual(['a.example', 'b.example', 'c.example'])
  const send = (stickers: unknown, body = '') =>
    ann.db.from('messages').insert({ conversation_id: group, body, stickers }).select('stickers').single()
  expect(await good(send([null, 'party/1']))).toEqual({ stickers: ['party/1'] })
  // A list that has nothing left is stored as null, not as an empty list. With no body either,
  // nothing remains to send, and the same stickers are refused below.
  expect(await good(send([null], 'Hello'))).toEqual({ stickers: null })
  expect(await word(send([null]))).toBe('empty')
})

// Postgres itself takes all three as timestamps, so a cast alone would let them through.
test.each(['infinity', '-infinity', '0044-03-15 BC'])('no time is %s', async at => {
  const about = { p_conversation: group }
  const link = { ...about, p_title: '', p_needs_approval: false, p_expires_at: at, p_usage_limit: null }
  const rows = [{ k: at, t: at, a: 'Ann', m: true, b: 'Hello' }]
  const asked = [
    ann.db.rpc('create_invite', link),
    ann.db.rpc('ban_member', { ...about, p_user: bob.id, p_until: at }),
    ann.db.rpc('import_messages', { ...about, p_source: 'whatsapp', p_rows: rows }),
    ann.db.rpc('schedule_message', { ...about, p_body: 'Later', p_send_at: at }),
  ]
  // The codes stand in the order of the calls, whichever finishes first. They are the same for a
  // time that never comes as for one long past.
  expect(await Promise.all(asked.map(word))).toEqual(['bad_expiry', 'ban_past', 'import_bad_row', 'VE044'])
})
