/*
 * Tells a test server to misbehave and checks what a client sees of it. One server and one
 * signed-in person serve the tests in turn, so whatever a test leaves switched on meets the next
 * one. That is why `fail` and `hide` hand back a function that ends them, and why a rule with
 * `times` uses itself up. The last tests need no such rule: they send raw or preflight requests.
 */
import { connect } from 'node:net'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { proxyPage, refreshRequest, tooManyRequests } from './faults'
import { good, type Somebody, startTestServer, type TestServer, until, word } from './testing'

let server: TestServer
let ann: Somebody
beforeAll(async () => {
  server = await startTestServer({ control: true })
  ann = await server.join('annie')
})
afterAll(() => server.close())

test('an answer is lost after the write, for one request in three', async () => {
  const chat = await good(ann.db.rpc('saved_chat'))
  // The write goes through and only its answer is dropped, so the client reports status 0 for the
  // third and sixth insert although their rows exist. The count of 6 below proves it, and it
  // relies on no earlier test having written messages.
  const heal = server.fail({ on: 'POST /sb/rest/v1/messages', every: 3, loseAnswer: true })
  const results = []
  for (let n = 0; n < 6; n++) {
    const { error, status } = await ann.db.from('messages').insert({ conversation_id: chat, body: `${n}` })
    results.push(error ? status : 'ok')
  }
  heal()
  expect(results).toEqual(['ok', 'ok', 0, 'ok', 'ok', 0])
  expect(await good(ann.db.from('messages').select('id'))).toHaveLength(6)
})

// Each code is the one that a real database or PostgREST gives for that kind of gap: a column
// read, a column written, a table, an embedded relation and a function. A client that tells them
// apart can fall back for each.
test('hidden parts look like those of an older backend', async () => {
  const code = async (call: PromiseLike<{ error: { code: string } | null }>) => (await call).error?.code
  const show = server.hide('effect of messages', 'comment_reactions', 'hide_messages()')
  expect(await code(ann.db.from('messages').select('id, effect'))).toBe('42703')
  expect(await code(ann.db.from('messages').insert({ body: 'x', effect: 'party' }))).toBe('PGRST204')
  expect(await code(ann.db.from('comment_reactions').select('emoji'))).toBe('PGRST205')
  expect(await code(ann.db.from('post_comments').select('id, comment_reactions(emoji)'))).toBe('PGRST200')
  expect(await code(ann.db.rpc('hide_messages', { p_messages: [] }))).toBe('PGRST202')
  show()
  expect(await code(ann.db.from('messages').select('id, effect'))).toBeUndefined()
})

test('a refresh meets a busy service and a proxy’s page', async () => {
  const refresh = () =>
    fetch(`${server.url}/sb/auth/v1/token?grant_type=refresh_token`, {
      method: 'POST',
      body: JSON.stringify({ refresh_token: ann.session.refresh_token }),
    })
  // Each rule answers once in place of the service, so the refresh token isn't spent and the third
  // call still succeeds with it.
  server.fail({ on: refreshRequest, times: 1, answer: tooManyRequests(120) })
  const busy = await refresh()
  expect([busy.status, busy.headers.get('retry-after')]).toEqual([429, '120'])
  server.fail({ on: refreshRequest, times: 1, answer: proxyPage })
  expect((await refresh()).headers.get('content-type')).toBe('text/html')
  expect((await refresh()).status).toBe(200)
})

test('channels come back after their sockets were cut', async () => {
  const chat = await good(ann.db.rpc('saved_chat'))
  const heard: string[] = []
  const states: string[] = []
  ann.db
    .channel('kiv:conversations:1')
    .on('postgres_changes', { event: 'INSERT', schema: 'public', table: 'messages' }, ({ new: row }) =>
      heard.push(row.body),
    )
    .subscribe(state => states.push(state))
  await until(() => states.length === 1)
  server.cutSockets()
  // The length matters: the state before the cut was the last one too, and without it this could
  // pass before the channel had dropped. The insert waits for the new subscription, as changes
  // made in between aren't sent later.
  await until(() => states.at(-1) === 'SUBSCRIBED' && states.length > 1)
  expect(states).toContain('CHANNEL_ERROR')
  await ann.db.from('messages').insert({ conversation_id: chat, body: 'Back again' })
  await until(() => heard.length > 0)
  expect(heard).toEqual(['Back again'])
})

test('another process can do the same, where the server allows it', async () => {
  const control = (name: string, body: object) =>
    fetch(`${server.url}/test/${name}`, { method: 'POST', body: JSON.stringify(body) })
  // Without `on` the rule meets any call such as `my_devices`, and without `times` it stays until
  // `heal`.
  expect((await control('fail', { answer: { status: 503, json: {} } })).status).toBe(204)
  expect((await ann.db.rpc('my_devices')).status).toBe(503)
  await control('heal', {})
  expect(await word(ann.db.rpc('my_devices'))).toBeNull()
  // This limit stays at 0 for the rest of the file, so a test that writes messages belongs above
  // this one.
  await control('limit', { name: 'messages', amount: 0 })
  const chat = await good(ann.db.rpc('saved_chat'))
  expect(await word(ann.db.from('messages').insert({ conversation_id: chat, body: 'x' }))).toBe('VE030')
  const plain = await startTestServer()
  expect((await fetch(`${plain.url}/test/heal`, { method: 'POST' })).status).toBe(404)
  await plain.close()
})

test('a request that can’t be read costs nobody else anything', async () => {
  const { hostname, port } = new URL(server.url)
  for (const line of ['GET /%E0%A4%A HTTP/1.1', 'GET // HTTP/1.1', 'NONSENSE']) {
    const answer = await new Promise<string>(resolve => {
      let text = ''
      // A bare socket, because `fetch` can't send a line such as NONSENSE. The server's closing of
      // the connection marks the end of the answer.
      const socket = connect(Number(port), hostname, () =>
        socket.write(`${line}\r\nhost: x\r\nconnection: close\r\n\r\n`),
      )
      socket.on('data', part => {
        text += part
      })
      socket.on('close', () => resolve(text))
    })
    expect(answer).toMatch(/^HTTP\/1.1 4\d\d/)
  }
  expect(await word(ann.db.rpc('my_devices'))).toBeNull()
})

test('preflights are answered for the interface, whatever headers it asks for', async () => {
  const ask = async (origin: string) => {
    const headers = {
      origin,
      'access-control-request-headers': 'x-velmo-anything,authorization',
      'access-control-request-method': 'PATCH',
    }
    const answer = await fetch(`${server.url}/sb/rest/v1/profiles`, { method: 'OPTIONS', headers })
    return [
      answer.headers.get('access-control-allow-origin'),
      answer.headers.get('access-control-allow-headers'),
    ]
  }
  for (const origin of ['http://localhost:4173', 'app://velmo', 'https://velmo.invalid']) {
    expect(await ask(origin)).toEqual([origin, 'x-velmo-anything,authorization'])
  }
  // Both begin with an allowed origin, so comparing beginnings would let them in.
  for (const origin of ['https://velmo.invalid.evil.example', 'app://velmox'])
    expect(await ask(origin)).toEqual([null, null])
})
