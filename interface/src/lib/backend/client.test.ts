/*
 * Runs the real backend client against a test server, with two things under the test's control:
 * the clock, which can jump, and `fetch`, which can go offline. Each request is noted in `sent`
 * before it goes out, so a test can count refreshes and see whether anything was asked with the
 * bare key. `start` signs a person in and then empties that list, so what is counted begins after
 * the sign-in. Timers still run in real time, which is why the tests wait with `until`.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { proxyPage, refreshRequest, tooManyRequests } from '../../../../server/faults'
import { password, startTestServer, type TestServer, until } from '../../../../server/testing'
import { type BackendClient, createBackendClient } from './client'
import { realtimeHealthy } from './health'

let server: TestServer
let db: BackendClient
let sent: { address: string; asNobody: boolean }[]
let offline: boolean

/** The page's client, signed in. */
async function start() {
  server = await startTestServer()
  // The name hides a character that turns the writing direction; the tests expect it back as plain
  // `Annie`.
  await server.join('annie', 'Ann\u202Eie')
  db = createBackendClient(`${server.url}/sb`, server.key)
  const email = `annie@${server.accountsDomain}`
  const { error } = await db.auth.signInWithPassword({ email, password })
  if (error) throw error
  sent.length = 0
}

/**
 * Milliseconds added to what `Date.now` tells. It moves no timer.
 */
let ahead = 0
const forward = (ms: number) => {
  ahead += ms
}

/** The library repeats a refresh for half a minute before it gives up. */
async function giveUpRefreshing() {
  // The jump must come after the first refresh has gone out, since only then has the library begun
  // to count its half minute.
  await until(() => refreshes() > 0)
  forward(29_000)
}

beforeEach(() => {
  // A new map for each test, so that no session is left over from the one before.
  const kept = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, text: string) => kept.set(key, text),
    removeItem: (key: string) => kept.delete(key),
  })
  ahead = 0
  // Taken before the spy replaces it, or the replacement would call itself; `real` below is kept
  // for the same reason.
  const now = Date.now
  vi.spyOn(Date, 'now').mockImplementation(() => now() + ahead)
  sent = []
  offline = false
  const real = globalThis.fetch
  vi.stubGlobal('fetch', (address: string, init: RequestInit) => {
    const token = new Headers(init.headers).get('authorization')
    sent.push({ address: String(address), asNobody: token === `Bearer ${server.key}` })
    return offline ? Promise.reject(new TypeError('fetch failed')) : real(address, init)
  })
})
// Channels and the refresh timer stop while the server still answers, and the clock and `fetch`
// are put back last.
afterEach(async () => {
  await db.removeAllChannels()
  await db.auth.stopAutoRefresh()
  await server.close()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

const refreshes = () => sent.filter(({ address }) => address.includes('grant_type=refresh_token')).length
const asked = (path: string) => sent.filter(({ address }) => address.includes(path))
/**
 * The query library's own repeats are off, so that they don't blur what the client does about a
 * failure.
 */
const names = () => db.from('profiles').select('display_name').retry(false)

it('reads nothing as nobody while the token can’t be refreshed, and heals by itself', async () => {
  await start()
  forward(3_600_000)
  offline = true
  // Both run side by side: the read waits for the refresh, and the clock has to jump meanwhile for
  // the refresh to give up.
  const [{ data, error }] = await Promise.all([names(), giveUpRefreshing()])
  expect([data, error?.message]).toEqual([null, expect.stringContaining('Network request failed')])
  offline = false
  // Each read that is kept back looks whether the accounts service answers again.
  await until(async () => (await names()).data !== null)
  // Checked over the whole test: neither the outage nor the recovery let a read go out with the
  // key in place of the person's token.
  expect(asked('/rest/v1/').some(({ asNobody }) => asNobody)).toBe(false)
})

it.each([
  ['too many requests', tooManyRequests(120)],
  ['a page of a proxy', proxyPage],
])('keeps the session and waits after %s', async (_, answer) => {
  await start()
  forward(3_600_000)
  server.fail({ on: refreshRequest, answer })
  await Promise.all([db.auth.getSession(), giveUpRefreshing()])
  // One refresh although the clock jumped 29 seconds: such an answer isn't followed by another try
  // at once, and the stored session survives it.
  expect([refreshes(), localStorage.getItem('sb-localhost-auth-token')]).toEqual([1, expect.any(String)])
})

it('goes by the time a session has left, whatever clock the device has', async () => {
  // The device is two hours ahead when the session begins. Judged by that clock alone, a session
  // of an hour would look long expired.
  forward(7_200_000)
  await start()
  await names()
  expect(refreshes()).toBe(0)
  forward(-7_200_000)
  const answer = { status: 401, json: { code: 'PGRST301', message: 'JWT expired' } }
  // Both are under way before either is refused.
  server.fail({ on: 'profiles', times: 2, delayMs: 1000, answer })
  // Both first tries are refused, which uses up `times: 2`, so the repeats get through. A single
  // refresh serves the two of them.
  const [{ data }, { error }] = await Promise.all([names(), names()])
  expect([data, error, refreshes()]).toEqual([[{ display_name: 'Annie' }], null, 1])
})

it('asks again for what a function reads when the answer is lost, and never for what it changes', async () => {
  await start()
  server.fail({ on: 'rpc/', times: 1, loseAnswer: true })
  expect((await db.rpc('list_conversations')).error).toBeNull()
  server.fail({ on: 'rpc/', times: 1, loseAnswer: true })
  expect((await db.rpc('saved_chat')).error).not.toBeNull()
  // The read went out twice and hid the loss. The other call went out once and reported its error,
  // because it may have taken effect before the answer was lost.
  expect([asked('list_conversations').length, asked('saved_chat').length]).toEqual([2, 1])
})

it('gives a request its own limit and cleans the names in answers', async () => {
  await start()
  server.fail({ on: 'profiles', times: 1, delayMs: 3000 })
  // The answer takes 3 seconds and the limit is 1, so the request ends without a status, which
  // shows as 0.
  const { error, status } = await names().setHeader('x-velmo-limit-ms', '1000')
  expect([error?.message, status]).toEqual([expect.stringContaining('timed out'), 0])
  expect((await names()).data).toEqual([{ display_name: 'Annie' }])
})

it('joins a channel only once it has the person’s token', async () => {
  await start()
  const chat = (await db.rpc('saved_chat')).data
  // As after a reload: the live connection doesn't know who asks yet.
  db = createBackendClient(`${server.url}/sb`, server.key)
  // The new client finds the session that the first one left in `localStorage`.
  const heard: string[] = []
  const wish = {
    event: 'INSERT',
    schema: 'public',
    table: 'messages',
    filter: `conversation_id=eq.${chat}`,
  } as const
  let joined = false
  db.channel('kiv:messages:1')
    .on('postgres_changes', wish, ({ new: row }) => heard.push(row.body))
    .subscribe(status => {
      joined ||= status === 'SUBSCRIBED'
    })
  // The row is inserted only after the join, because a channel hears nothing of earlier changes.
  await until(() => joined)
  await db.from('messages').insert({ conversation_id: chat, body: 'Hello' })
  await until(() => heard.length > 0)
  expect(heard).toEqual(['Hello'])
  expect(realtimeHealthy()).toBe(false)
  // Sent by hand, so that the test needn't wait for the next regular heartbeat.
  await db.realtime.sendHeartbeat()
  await until(realtimeHealthy)
})

it('gets on where the page may open no socket', async () => {
  class Forbidden {
    constructor() {
      throw new Error('The operation is insecure')
    }
  }
  // Replaced before `start`, so that the client never gets hold of a working socket.
  vi.stubGlobal('WebSocket', Forbidden)
  await start()
  await until(() => db.realtime.accessTokenValue !== server.key)
  expect(() => db.channel('kiv:messages:1').subscribe()).not.toThrow()
  expect((await names()).error).toBeNull()
})
