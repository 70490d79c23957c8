/*
 * The server is given more than it wants to take, and the tests check that the excess waits, is
 * refused or is thrown away while other people are still served. `server.limit` sets how much is
 * allowed, and low limits make a few calls enough. Server, people and bot are shared, but a new
 * group is made before each test, so that what one leaves in `room` can't reach the next. Limits
 * last beyond a test, so one that would hinder later ones is raised again.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import WebSocket from 'ws'
import { drawPicture } from './picture'
import {
  good,
  listen,
  password,
  type Somebody,
  startTestServer,
  type TestServer,
  until,
  word,
} from './testing'
import { inRotation } from './turns'
import { networkOf } from './web'

let server: TestServer
let ann: Somebody
let bob: Somebody
let bot: { id: string; token: string }
let room: string

beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob] = await Promise.all([server.join('annie'), server.join('bobby')])
  bot = await good(ann.db.functions.invoke('create-bot', { body: { name: 'Bot', handle: 'busy_bot' } }))
  await bob.db.rpc('set_group_invites', { p_value: 'everyone' })
  await server.limit('messages', 100_000)
})
afterAll(() => server.close())

beforeEach(async () => {
  await server.limit('groups', 1000)
  const group = { p_title: 'Room', p_member_ids: [bob.id, bot.id] }
  room = (await good(ann.db.rpc('create_group', group))).id
})

const say = ({ db }: Somebody, body: string, conversation_id = room) =>
  good(db.from('messages').insert({ conversation_id, body }).select('id').single())

/**
 * `never` as the type of the result fits whatever a caller expects, so none needs a cast.
 */
const call = async (method: string, given: object) => {
  const headers = { 'content-type': 'application/json' }
  const options = { method: 'POST', headers, body: JSON.stringify(given) }
  return (await fetch(`${server.url}/botapi/bot${bot.token}/${method}`, options)).json() as Promise<{
    ok: boolean
    error_code?: number
    parameters?: { retry_after: number }
    result?: never
  }>
}

const numberOf = async (id: string) =>
  (await server.own(query => query('select app.number_of($1) as n', [id])))[0]!.n as number

/** As an import does with each of its calls, only longer: until the answer is called. */
const lockRoom = () =>
  new Promise<() => Promise<void>>(locked => {
    // The row lock lasts as long as the callback, which hangs on the inner promise. The caller
    // gets a function that ends it, and `busy` then tells when the lock is really gone.
    const busy: Promise<void> = server.own(async query => {
      await query('select from conversations where id = $1 for no key update', [room])
      await new Promise<void>(end =>
        locked(() => {
          end()
          return busy
        }),
      )
    })
  })

test('whoever waits for a busy group keeps nobody else from theirs, and is not refused', async () => {
  const chat = await good(bob.db.rpc('saved_chat'))
  const people = await Promise.all([1, 2, 3, 4].map(n => server.join(`waiting${n}`)))
  await server.own(query =>
    query('insert into conversation_members (conversation_id, user_id) select $1, unnest($2::uuid[])', [
      room,
      people.map(({ id }) => id),
    ]),
  )
  const chat_id = await numberOf(room)
  const free = await lockRoom()
  // From here twelve messages and eight bot calls queue up behind the lock; the pause gives them
  // time to get there.
  const sends = people.flatMap(person => [1, 2, 3].map(n => say(person, `Hello ${n}`)))
  const told = [1, 2, 3, 4, 5, 6, 7, 8].map(n => call('sendMessage', { chat_id, text: `Done ${n}` }))
  await pause(100)
  // The lock is still held. If signing in or writing elsewhere had to wait for it, `free` would
  // not be reached and the test would hang until its time ran out.
  await server.signIn('bobby')
  await say(bob, 'Not there', chat)
  await free()
  expect(await Promise.all(sends)).toHaveLength(12)
  expect((await Promise.all(told)).map(({ ok }) => ok)).toEqual(Array(8).fill(true))
})

test('a bot whose time is over is asked to come again', async () => {
  await server.limit('bot_ms', 300)
  const free = await lockRoom()
  // With the room locked the message can't finish, so the 300 ms set above run out first.
  const said = await call('sendMessage', { chat_id: await numberOf(room), text: 'Done' })
  expect(said).toMatchObject({ ok: false, error_code: 429, parameters: { retry_after: 1 } })
  await server.limit('bot_ms', 10_000)
  await free()
  await server.limit('bot_edits', 3)
  const { message_id } = (await call('sendMessage', { chat_id: await numberOf(room), text: '0' })).result!
  // Five edits at once against a limit of three: two are refused, whichever they are.
  const edits = await Promise.all(
    [1, 2, 3, 4, 5].map(async n =>
      call('editMessageText', { chat_id: await numberOf(room), message_id, text: `${n}` }),
    ),
  )
  expect(edits.filter(({ error_code }) => error_code === 429)).toHaveLength(2)
})

test('of what somebody types for bots only the newest waits', async () => {
  await good(ann.db.rpc('update_my_bot', { p_bot: bot.id, p_patch: { inline: true } }))
  const ask = ({ db }: Somebody, p_query: string) =>
    good(
      db.rpc('bot_inline_query', {
        p_bot_handle: 'busy_bot',
        p_query,
        p_offset: '',
        p_conversation: room,
      }),
    )
  for (const typed of ['c', 'ca', 'cat']) await ask(ann, typed)
  await ask(bob, 'dog')
  // The bot fetches its updates after all the typing. Of Ann's three queries `cat` is left, and
  // Bob's isn't pushed out by hers; updates of other kinds are skipped.
  const news: { inline_query?: { query: string } }[] = (await call('getUpdates', {})).result!
  expect(news.flatMap(({ inline_query }) => inline_query?.query ?? [])).toEqual(['cat', 'dog'])
})

test('changes that come too quickly wait, and others don’t', async () => {
  await server.limit('changes', 30)
  const { id } = await say(ann, 'Look')
  const edit = (p_body: string) => ann.db.rpc('edit_message', { p_message: id, p_body })
  const many = Promise.all(Array.from({ length: 60 }, (_, n) => edit(`Look ${n}`)))
  let done = false
  void many.then(() => {
    done = true
  })
  await pause(500)
  await say(bob, 'Nice')
  // Thirty changes are allowed and sixty asked for, so some must still wait although Bob's message
  // is through. In the end none has failed: too many means later, not refused.
  expect(done).toBe(false)
  expect((await many).filter(({ error }) => error)).toEqual([])
  await server.limit('changes', 1_000_000)
})

test('what the app never asks for is refused before it costs anything', async () => {
  const headers = { authorization: `Bearer ${ann.token}` }
  const ask = async (path: string, options: RequestInit = { headers }) =>
    (await fetch(`${server.url}/sb/${path}`, options)).status
  // Builds nested groups: a depth of 1 gives `or=(or(id.is.null))`. Three levels pass and six
  // don't.
  const tests = (depth: number) =>
    `rest/v1/messages?or=(${'or('.repeat(depth)}id.is.null${')'.repeat(depth + 1)}`
  expect(await ask(tests(3))).toBe(200)
  expect(await ask(tests(6))).toBe(400)
  expect(await ask(tests(50))).toBe(400)
  expect(await ask(`rest/v1/messages?body=eq.${'x'.repeat(17_000)}`)).toBe(414)
  const thumbs = JSON.stringify(Array(1001).fill({ message_id: room, emoji: '👍' }))
  expect(await ask('rest/v1/message_reactions', { method: 'POST', headers, body: thumbs })).toBe(413)
  const crowd = JSON.stringify({ p_query: 'x', p_kinds: Array(300_000).fill([]) })
  expect(await ask('rest/v1/rpc/search_messages', { method: 'POST', headers, body: crowd })).toBe(413)
  const form = new FormData()
  for (let n = 0; n < 20; n++) form.append(`${n}`, '')
  form.append('', new Blob(['GIF89a']))
  expect(
    await ask(`storage/v1/object/attachments/${room}/1.gif`, { method: 'POST', headers, body: form }),
  ).toBe(400)
  const body = JSON.stringify({ email: 'x'.repeat(70_000), password: 'x' })
  expect(await ask('auth/v1/token?grant_type=password', { method: 'POST', body })).toBe(413)
})

test('whoever names an endless browser at sign-in is in at once', async () => {
  // The browser's name is 8 characters 60,000 times, 480,000 in all. An answer that takes over 20
  // seconds is broken off and fails the test.
  const email = `annie@${server.accountsDomain}`
  const answer = await fetch(`${server.url}/sb/auth/v1/token?grant_type=password`, {
    method: 'POST',
    headers: { 'user-agent': 'Mac OS X'.repeat(60_000) },
    body: JSON.stringify({ email, password }),
    signal: AbortSignal.timeout(20_000),
  })
  expect(answer.status).toBe(200)
})

/** As heavy as a small one until it is drawn. */
function pictureOf(width: number, height: number) {
  // A PNG has its width and height at bytes 16 and 20. Overwriting them makes a 4 by 4 picture
  // claim any size without growing.
  const bytes = drawPicture(4, 4, 1)
  bytes.writeUInt32BE(width, 16)
  bytes.writeUInt32BE(height, 20)
  return new Blob([new Uint8Array(bytes)], { type: 'image/png' })
}

test('pictures that others would choke on stay outside, and large photos come in', async () => {
  const [photo, avatar] = [`${room}/1.png`, `${ann.id}/1.png`]
  // The refused size comes first for each path, since a path once taken would refuse the second
  // upload by itself. A preview of 3000 by 10 is turned away with 30,000 pixels and one of 640 by
  // 480 let in with 307,200, so the length of a side counts too.
  const cases: [bucket: string, path: string, width: number, height: number, taken: boolean][] = [
    ['attachments', photo, 16_000, 16_000, false],
    ['attachments', photo, 4000, 4000, true],
    ['attachments', `${photo}.p.jpg`, 3000, 10, false],
    ['attachments', `${photo}.p.jpg`, 640, 480, true],
    ['velmo-avatars', avatar, 2500, 2500, false],
    ['velmo-avatars', avatar, 2048, 2048, true],
  ]
  for (const [bucket, path, width, height, taken] of cases) {
    const { error } = await ann.db.storage.from(bucket).upload(path, pictureOf(width, height))
    expect([bucket, width, !error]).toEqual([bucket, width, taken])
  }
  // Nobody uses it.
  await server.advance(49 * 3_600_000)
  // The avatar that was let in was not set on a profile, and 49 hours later it is no longer on
  // record.
  const left = "select path from app.stored_files where bucket = 'velmo-avatars'"
  expect(await server.own(query => query(left))).toEqual([])
})

test('a session keeps its twenty newest registrations, and channels begin at the pace of groups', async () => {
  const tokens = Array.from({ length: 25 }, (_, n) => `token-${n}`)
  // One by one, so that the times of the entries follow the numbers: 5 to 24 stay, 0 to 4 go.
  for (const p_token of tokens) {
    const given = { p_token, p_platform: 'web', p_language: 'en', p_store: null, p_native_call_ui: false }
    expect(await word(ann.db.rpc('claim_push_token', { ...given, p_sound: null }))).toBe(null)
  }
  const kept = await good(ann.db.from('push_tokens').select('token').order('updated_at'))
  expect(kept.map(({ token }) => token)).toEqual(tokens.slice(5))

  await server.limit('channels', 10)
  const create = (n: number) =>
    word(ann.db.rpc('create_channel', { p_title: 'News', p_handle: `news_${n}`, p_description: '' }))
  for (let n = 0; n < 10; n++) expect(await create(n)).toBe(null)
  expect(await create(10)).toBe('too_many_channels')
})

test('of many sockets of one person the oldest goes, and the newest hears everything', async () => {
  const join = async () => {
    const socket = new WebSocket(`${server.url.replace('http', 'ws')}/sb/realtime/v1/websocket?vsn=2.0.0`)
    await new Promise(resolve => socket.once('open', resolve))
    // Set up before the request is sent, or a quick answer could be missed.
    const answer = new Promise(resolve => socket.once('message', resolve))
    const payload = { access_token: ann.token, config: {} }
    socket.send(JSON.stringify(['1', '1', 'realtime:kiv:conversations:1', 'phx_join', payload]))
    expect(String(await answer)).toContain('"status":"ok"')
    return socket
  }
  const sockets: WebSocket[] = []
  // Joined in turn, which makes the first the oldest. The 51st pushes it out, and fifty stay open.
  for (let n = 0; n < 51; n++) sockets.push(await join())
  await until(() => sockets[0]!.readyState === WebSocket.CLOSED)
  expect(sockets.filter(({ readyState }) => readyState === WebSocket.OPEN)).toHaveLength(50)
  for (const socket of sockets) socket.terminate()
  const long = { table: 'messages', filter: `id=eq.${'x'.repeat(300)}` }
  await expect(listen(ann, 'kiv:long', long)).rejects.toThrow('Too long')
})

test('whoever says a thousand times that they type is heard as often as somebody who types', async () => {
  const topic = `kiv:typing:${room}`
  const { channel } = await listen(bob, topic)
  let heard = 0
  channel.on('broadcast', { event: 'typing' }, () => {
    heard++
  })
  const message = { topic, event: 'typing', payload: { userId: ann.id, typing: true } }
  const headers = { authorization: `Bearer ${ann.token}`, 'content-type': 'application/json' }
  const body = JSON.stringify({ messages: Array(1000).fill(message) })
  await fetch(`${server.url}/sb/realtime/v1/api/broadcast`, { method: 'POST', headers, body })
  // Of a thousand, about thirty come through. The pause leaves time for more to arrive, which
  // would break the upper bound.
  await until(() => heard >= 30)
  await pause(200)
  expect(heard).toBeLessThan(35)
})

test('addresses take turns', async () => {
  const order: string[] = []
  const few = inRotation(1)
  const work = (address: string, name: string) =>
    few(address, async () => {
      await pause(1)
      order.push(name)
    })
  await Promise.all([
    ...['a1', 'a2', 'a3', 'a4'].map(name => work('a', name)),
    work('b', 'b1'),
    work('c', 'c1'),
  ])
  // `a1` starts at once, as nobody waits yet. Then each address gives one piece of work per round:
  // `a2`, `b1`, `c1`, and `a` has the rest.
  expect(order).toEqual(['a1', 'a2', 'b1', 'c1', 'a3', 'a4'])

  // An IPv4 address stands for itself, also when wrapped in IPv6. Of an IPv6 address the first
  // four groups remain, in small letters and without leading zeros; zeros that `::` stands for are
  // filled in first, which gives the fourth case its last group.
  const networks: [address: string, network: string][] = [
    ['192.0.2.7', '192.0.2.7'],
    ['::ffff:192.0.2.7', '192.0.2.7'],
    ['2001:db8:1:2:3:4:5:6', '2001:db8:1:2'],
    ['2001:0DB8:1::9', '2001:db8:1:0'],
    ['::1', '0:0:0:0'],
    ['', ''],
  ]
  expect(networks.map(([address]) => networkOf(address))).toEqual(networks.map(([, network]) => network))
})

test('behind a proxy each person has an address of their own', async () => {
  const proxied = await startTestServer({ proxied: true })
  await proxied.limit('sign_ins', 2)
  await proxied.join('careful')
  const email = `careful@${proxied.accountsDomain}`
  const attempt = async (from: string, password: string) => {
    // The last entry is the one that counts. The first is the same for everybody, and going by it
    // would leave the final attempt refused as well.
    const headers = { 'content-type': 'application/json', 'x-forwarded-for': `10.0.0.1, ${from}` }
    const options = { method: 'POST', headers, body: JSON.stringify({ email, password }) }
    return (await fetch(`${proxied.url}/sb/auth/v1/token?grant_type=password`, options)).status
  }
  const guesses = [1, 2, 3].map(() => () => attempt('203.0.113.1', 'wrong'))
  const said: number[] = []
  for (const guess of guesses) said.push(await guess())
  expect(said).toEqual([400, 400, 429])
  // The count belongs to the address, not to the account: from elsewhere the right password still
  // works.
  expect(await attempt('203.0.113.2', 'correct horse')).toBe(200)
  await proxied.close()
})
