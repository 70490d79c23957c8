/*
 * Compares what `channel_stats` tells a channel's owner with views counted directly in the table.
 * The clock moves on by 22 days between the views, so some of them lie outside the span that is
 * asked for in the end.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Row } from './database'
import { good, type Somebody, startTestServer, type TestServer, word } from './testing'

const day = 86_400_000

let server: TestServer
let people: Somebody[]
beforeAll(async () => {
  server = await startTestServer()
  people = await Promise.all(['annie', 'bobby', 'evelyn', 'danny'].map(id => server.join(id)))
})
afterAll(() => server.close())

test('the figures are what one counts over the tables', async () => {
  const [ann, bob, eve, dan] = people as [Somebody, Somebody, Somebody, Somebody]
  const channel: string = await server.makeChannel('News', ann, [bob])
  const [place] = await good(ann.db.from('conversations').select('handle').eq('id', channel))
  const say = async (body: string) =>
    (await good(ann.db.from('messages').insert({ conversation_id: channel, body }).select('id').single())).id
  const see = (person: Somebody, ...p_messages: string[]) => good(person.db.rpc('see_posts', { p_messages }))
  const stats = (p_days?: number) => good(ann.db.rpc('channel_stats', { p_conversation: channel, p_days }))

  // Bob follows the channel, which isn't enough to see its figures.
  expect(await word(bob.db.rpc('channel_stats', { p_conversation: channel }))).toBe('not_admin')
  expect(await stats()).toMatchObject({ days: 14, subscribers: 2, posts: 0, views: 0, reach: 0, top: [] })

  // The second post begins with an empty line and a space, to see which part of it is shown as its
  // text.
  const posts = [await say('First'), await say('\n Second\nline')]
  await see(bob, ...posts)
  await server.advance(20 * day)
  await good(eve.db.rpc('subscribe_channel', { p_handle: place!.handle }))
  posts.push(await say('Third'))
  await see(eve, ...posts)
  await server.advance(2 * day)
  await see(dan, posts[1]!)
  await server.advance(0)

  const counted = (sql: string) => server.own(query => query(sql, [channel]))
  const views = await counted(
    `select to_char(v.seen_at at time zone 'UTC', 'YYYY-MM-DD') as day, count(*) as views
    from app.views v join messages m on m.id = v.message_id where m.conversation_id = $1 group by 1 order by 1`,
  )
  // In these seven days Eve saw three posts and Dan one, which makes 4 views by 2 people. Eve
  // alone joined, as Dan reads without following.
  const found = await stats(7)
  expect(found).toMatchObject({ days: 7, subscribers: 3, joined: 1, posts: 1, views: 4, reach: 2 })
  expect(found.daily).toHaveLength(7)
  // The first day counted is the one on which Bob read, 22 days ago, so it is cut off.
  expect(found.daily.filter(({ views }: Row) => views)).toEqual(views.slice(1))
  // These views aren't limited to the seven days: the second post has 3 with Bob's old one.
  expect(found.top).toMatchObject([
    { id: posts[1], kind: 'text', text: 'Second', views: 3, photo: null },
    { id: posts[0], views: 2 },
    { id: posts[2], views: 1 },
  ])
})
