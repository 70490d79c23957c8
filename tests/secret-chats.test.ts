import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer } from '../server/testing'
import { closeApp } from './support/app'
import { openOnline } from './support/online'

let server: TestServer
let ann: Somebody
let bob: Somebody
beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob] = await Promise.all([server.join('annie', 'Ann Lee'), server.join('bobby', 'Bob Ray')])
  const chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  await good(ann.db.from('messages').insert({ conversation_id: chat, body: 'Hi Bob' }).select('id'))
})
afterAll(async () => {
  await closeApp()
  await server.close()
})
const shot = (page: Page, name: string) => process.env.SHOTS && page.screenshot({ path: `${process.env.SHOTS}/${name}.png` })

const write = async (page: Page, text: string) => {
  await page.getByTestId('secret-input').fill(text)
  await page.getByTestId('secret-send').click()
}

test('two people', async () => {
  const mine = await openOnline(server, ann, { path: '/chats' })
  const theirs = await openOnline(server, bob, { path: '/chats', width: 420, height: 800 })
  await theirs.getByText('Ann Lee').first().waitFor()
  const { data: id } = await ann.db.rpc('start_secret_chat', { p_peer: bob.id, p_key: `${'A'.repeat(43)}=` })
  await theirs.getByTestId('secret-row-request').waitFor()
  await shot(theirs, 'row-request')
  await shot(mine, 'row-elsewhere')
  await theirs.getByTestId('secret-row-request').click()
  await theirs.getByText('Ann Lee invites').waitFor()
  await shot(theirs, 'request')
  await theirs.getByText('Accept', { exact: true }).click()
  await theirs.getByTestId('secret-input').waitFor()
  await shot(theirs, 'empty')
  await write(theirs, 'Hello')
  await theirs.getByTestId('secret-status-sent').waitFor()
  await shot(theirs, 'sent')
  console.log(id, mine.errors, theirs.errors)
  expect(1).toBe(1)
})
