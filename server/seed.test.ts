/*
 * Starts one server, seeds it with the server's own rights, then signs in as `quietfox` and looks
 * at the result through the client library. The expected numbers mirror what the seed writes, so
 * both change together.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { disk } from './disk'
import { accessCode, seed } from './seed'
import { good, startTestServer, type TestServer } from './testing'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer({ grants: true })
  await server.own(query => seed(query, disk(server.copy.files)))
})
afterAll(() => server.close())

test('there is something to look at from the start', async () => {
  const { db } = await server.signIn('quietfox', accessCode)
  const chats = await good(db.rpc('list_conversations'))
  expect(new Set(chats.map(({ kind }: { kind: string }) => kind))).toEqual(
    new Set(['dm', 'group', 'channel']),
  )
  const long = chats.find(({ title }: { title: string }) => title === 'Tom Wood').id
  const { count } = await db
    .from('messages')
    .select('*', { count: 'exact', head: true })
    .eq('conversation_id', long)
  // `fillLongChat` writes this many. The query asks for the count without rows, so a limit on rows
  // per answer does not get in the way.
  expect(count).toBe(3000)
  const [photo] = await good(db.from('message_attachments').select('storage_path').limit(1))
  const { signedUrl } = await good(db.storage.from('attachments').createSignedUrl(photo!.storage_path, 60))
  expect((await fetch(signedUrl)).headers.get('content-type')).toBe('image/png')
  // The seed adds three stories by two authors, `ben_hill` having two of them.
  expect(await good(db.rpc('list_stories'))).toHaveLength(2)
  await server.advance(0)
  const feed = await good(db.rpc('browse_feed', { p_limit: 40, p_language: 'en', p_feed: 'all' }))
  expect(new Set(feed.map(({ joined }: { joined: boolean }) => joined))).toEqual(new Set([true, false]))
})
