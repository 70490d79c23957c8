// Two people with a chat, on a server for all tests of the file that imports them.
import { afterAll, beforeAll } from 'vitest'
import { good, type Somebody, startTestServer, type TestServer } from '../../server/testing'
import { closeApp } from './app'

export let server: TestServer
export let ann: Somebody
export let bob: Somebody
export let chat: string

beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob] = await Promise.all([server.join('annie', 'Ann Lee'), server.join('bobby', 'Bob Ray')])
  chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
})
afterAll(async () => {
  await closeApp()
  await server.close()
})
