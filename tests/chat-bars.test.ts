/*
 * Opens pages as Bob against a real test server and checks which controls a chat offers: the
 * greeting button in a new group, the read-only notice in a channel, the tabs of the saved chat.
 * Ann acts through her database client alone. Both tests share the server and the two people, and
 * make or fetch their own chats.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp } from './support/app'
import { openOnline } from './support/online'
import { writingIn } from './support/open-chat'

let server: TestServer
let ann: Somebody
let bob: Somebody
beforeAll(async () => {
  server = await startTestServer()
  await server.limit('messages', 10_000)
  ;[ann, bob] = await Promise.all([server.join('annie', 'Ann Lee'), server.join('bobby', 'Bob Ray')])
  await bob.db.rpc('set_group_invites', { p_value: 'everyone' })
})
afterAll(async () => {
  await closeApp()
  await server.close()
})

test('a new member is invited to greet the group, once', async () => {
  const { id } = await good(ann.db.rpc('create_group', { p_title: 'Cooks', p_member_ids: [bob.id] }))
  await good(ann.db.from('messages').insert({ conversation_id: id, body: 'Hi' }).select())
  const page = await openOnline(server, bob, { path: `/chat/${id}` })
  const greet = page.getByRole('button', { name: 'Say hi to the group' })
  await greet.click()
  await greet.waitFor({ state: 'detached' })
  // The button goes before the server is sure to have the message, so the count is polled.
  await expect
    .poll(() => good(ann.db.from('messages').select('message_type').eq('sender_id', bob.id)))
    .toHaveLength(1)

  // His greeting is far back by now.
  await server.own(async query => {
    // Ordinary triggers don't fire in replica mode, so the rows keep the created_at given here.
    // The setting ends with the transaction, hence both queries run in one callback.
    await query('set local session_replication_role = replica')
    const many = `insert into messages (conversation_id, sender_id, body, created_at)
      select $1, $2, 'No ' || n, app.now() + n * interval '1 ms' from generate_series(1, 300) n`
    await query(many, [id, ann.id])
  })
  await page.reload()
  await page
    .getByText(/^No \d+/)
    .first()
    .waitFor()
  // Absence can't be waited for, so a button that comes late gets half a second to appear.
  await page.waitForTimeout(500)
  expect(await greet.count()).toBe(0)
})

test('in a channel of others one reads, and beside one’s saved messages stand notes and sheets', async () => {
  const news = await server.makeChannel('News', ann, [bob])
  await good(ann.db.from('messages').insert({ conversation_id: news, body: 'All is well' }).select())
  const page = await openOnline(server, bob, { path: `/chat/${news}` })
  await page.getByText('Read only — the author posts here').waitFor()
  expect(await writingIn(page).count()).toBe(0)

  await page.goto(`${server.url}/chat/${await good(bob.db.rpc('saved_chat'))}`)
  await page.getByRole('tab', { name: 'Messages', selected: true }).waitFor()
  await page.getByRole('tab', { name: 'Sheets' }).click()
  await expect.poll(() => page.url()).toContain('/space-list?kind=sheet')
  await page.goBack()
  await page.getByRole('button', { name: 'Search in chat' }).click()
  await page.getByRole('tab', { name: 'Messages' }).waitFor({ state: 'detached' })
})
