import { setTimeout as pause } from 'node:timers/promises'
import WebSocket from 'ws'
import { good, listen, type Somebody, startTestServer, type TestServer } from '../testing'
import { nowInSeconds, tokensOf } from '../tokens'
import { attack } from './attack'

const sorted = (times: number[]) => times.toSorted((a, b) => a - b)
const middle = (times: number[]) => sorted(times)[Math.floor(times.length / 2)]!

async function timed(call: () => PromiseLike<unknown>): Promise<number> {
  const start = performance.now()
  await call()
  return performance.now() - start
}

/** Ten connections send the heaviest requests for a while, while somebody else reads and writes. */
async function oneAgainstOthers(server: TestServer, pusher: Somebody, other: Somebody) {
  const room = (await good(pusher.db.rpc('create_group', { p_title: 'Room', p_member_ids: [] }))).id
  await server.own(async query => {
    await query('set local session_replication_role = replica')
    await query(
      `with crowd as (
        insert into app.people (velmo_id, display_name) select 'crowd' || n, 'Crowd' from generate_series(1, 200) n
        returning id
      ) insert into conversation_members (conversation_id, user_id) select $1, id from crowd`,
      [room],
    )
    await query(
      `insert into messages (conversation_id, sender_id, created_at, body)
      select $1, $2, app.now() - (200001 - n) * interval '1 minute', repeat('Are you up for a walk later? ', 1 + n % 20)
      from generate_series(1, 200000) n`,
      [room, pusher.id],
    )
    await query('analyze messages')
  })
  const chat = await good(other.db.rpc('saved_chat'))
  const ordinary = () =>
    timed(async () => {
      await good(other.db.rpc('list_conversations'))
      await good(
        other.db.from('messages').insert({ conversation_id: chat, body: 'Hello' }).select('id').single(),
      )
    })

  const paths = [
    'messages?select=*',
    'messages?select=*,message_reactions(*),conversations(*),profiles:sender_id(*)&limit=2000',
    'messages?select=id&body=ilike.*z*&body=ilike.%25q_%25',
    'messages?select=id&or=(body.ilike."%25x_z%25",body.ilike."%25_q_%25")&order=body',
    'conversations?select=*,messages(*)',
    'conversation_members?select=*,profiles:user_id(*),conversations(*)',
    'messages?select=*,conversations(conversation_members(*,conversations(conversation_members(*))))',
    'messages?select=*&order=body.desc,id&offset=199000',
  ]
  async function measured(lasts: () => boolean) {
    const times: number[] = []
    while (lasts()) {
      times.push(await ordinary())
      await pause(20)
    }
    return times
  }
  const end = Date.now() + 5000
  const usual = await measured(() => Date.now() < end)

  let sent = 0
  void attack(server, 'requests', pusher, paths, 10_000).then(count => {
    sent = count
  })
  const pushed = await measured(() => !sent)
  return [
    { name: 'the chat list and a message, alone', value: middle(usual), unit: 'ms' },
    { name: `the slowest of ${usual.length}`, value: Math.max(...usual), unit: 'ms' },
    { name: `the same beside ${sent} heavy requests of somebody else`, value: middle(pushed), unit: 'ms' },
    { name: `the slowest of ${pushed.length}`, value: Math.max(...pushed), unit: 'ms' },
  ]
}

/** From a send to the other person, alone and while a thousand strangers listen to all that concerns them. */
async function amongStrangers(server: TestServer, ann: Somebody, bob: Somebody) {
  const chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  const { heard } = await listen(bob, `kiv:messages:${chat}:1`, { event: 'INSERT', table: 'messages' })
  const arrival = () =>
    timed(async () => {
      const before = heard.length
      const sent = good(ann.db.from('messages').insert({ conversation_id: chat, body: 'Hi' }).select('id'))
      while (heard.length === before) await new Promise(resolve => setImmediate(resolve))
      await sent
    })
  const measured = async () => {
    const times: number[] = []
    for (let n = 0; n < 100; n++) times.push(await arrival())
    return middle(times)
  }
  await measured()
  const alone = await measured()

  const strangers = await server.own(async query => {
    const [secret] = await query('select value from app.secret')
    const people = await query(
      `with people as (
        insert into app.people (velmo_id, display_name) select 'online' || n, 'Online' from generate_series(1, 1000) n
        returning id
      ) insert into app.sessions (user_id) select id from people returning id, user_id`,
    )
    const tokens = tokensOf(secret!.value)
    const exp = nowInSeconds() + 600
    return people.map(({ id, user_id }) =>
      tokens.sign({ sub: user_id, session_id: id, role: 'authenticated', exp }),
    )
  })
  const tables = ['messages', 'conversation_members']
  const wishes = tables.map(table => ({ event: '*', schema: 'public', table }))
  const sockets = await Promise.all(
    strangers.map(async access_token => {
      const socket = new WebSocket(`${server.url.replace('http', 'ws')}/sb/realtime/v1/websocket?vsn=2.0.0`)
      await new Promise(resolve => socket.once('open', resolve))
      const joined = new Promise(resolve => socket.once('message', resolve))
      const config = { postgres_changes: wishes }
      socket.send(
        JSON.stringify(['1', '1', 'realtime:kiv:conversations:1', 'phx_join', { access_token, config }]),
      )
      await joined
      return socket
    }),
  )
  const among = await measured()
  for (const socket of sockets) socket.terminate()
  return [
    { name: 'from a send to the other person, alone', value: alone, unit: 'ms' },
    { name: 'the same while 1,000 strangers are online', value: among, unit: 'ms' },
  ]
}

const megabyte = 1024 * 1024

/** What one person tries, and how long others wait meanwhile for the chat list, a message and a sign-in. */
async function attacked(server: TestServer, eve: Somebody, ann: Somebody) {
  const group = { p_title: 'Room', p_member_ids: [ann.id] }
  await good(ann.db.rpc('open_dm', { p_other: eve.id }))
  await ann.db.rpc('set_group_invites', { p_value: 'everyone' })
  const room = (await good(eve.db.rpc('create_group', group))).id
  const rows = Array.from({ length: 50 }, (_, n) => ({ conversation_id: room, body: `Message ${n}` }))
  const messages = (await good(eve.db.from('messages').insert(rows).select('id'))).map(({ id }) => id)
  const call = await good(
    eve.db.from('call_sessions').insert({ conversation_id: room }).select('id').single(),
  )
  const pass = await good(
    eve.db.functions.invoke('call-token', { body: { conversationId: room, callId: call.id, video: false } }),
  )
  await server.limit('new_bots', 100)
  const bots: { id: string; token: string }[] = []
  for (let n = 0; n < 5; n++) {
    const body = { name: 'Bot', handle: `eve${n}_bot` }
    bots.push(await good(eve.db.functions.invoke('create-bot', { body })))
  }
  const [numbered] = await server.own(async query => {
    const join = 'insert into conversation_members (conversation_id, user_id) select $1, unnest($2::uuid[])'
    await query(join, [room, bots.map(({ id }) => id)])
    return query('select app.number_of($1) as chat_id', [room])
  })
  /** As an import does, call after call. */
  const lock = async () => {
    for (let n = 0; n < 3; n++)
      await server.own(async query => {
        await query('select from conversations where id = $1 for no key update', [room])
        await pause(1500)
      })
  }

  const own = await good(ann.db.rpc('saved_chat'))
  const others = [
    () => good(ann.db.rpc('list_conversations')),
    () => good(ann.db.from('messages').insert({ conversation_id: own, body: 'Hello' }).select('id')),
    () => server.signIn('annie'),
  ]
  const attacks: [name: string, given?: unknown, beside?: () => Promise<unknown>][] = [
    // First, as a call that nobody enters ends soon.
    ['tracks', `${pass.serverUrl}/rtc?access_token=${pass.token}`],
    ['brackets'],
    ['sign-ins'],
    ['changes', messages],
    ['bots', { tokens: bots.map(({ token }) => token), ...numbered }, lock],
    ['half requests'],
    ['push tokens'],
  ]
  const told: { name: string; value: number; unit: string }[] = []
  for (const [name, given, beside] of attacks) {
    const before = process.memoryUsage().rss
    let [slowest, most, sent] = [0, before, 0]
    const over = Promise.all([attack(server, name, eve, given), beside?.()]).then(([count]) => {
      sent = count
    })
    let lasts = true
    void over.finally(() => {
      lasts = false
    })
    await pause(300)
    while (lasts) {
      for (const work of others) slowest = Math.max(slowest, await timed(work))
      most = Math.max(most, process.memoryUsage().rss)
      await pause(50)
    }
    await over
    told.push({ name: `${name} (${sent}): the slowest answer for others`, value: slowest, unit: 'ms' })
    told.push({ name: `${name}: memory`, value: (most - before) / megabyte, unit: 'MB' })
  }
  return told
}

/** An office that comes to work: one address, one moment. */
async function office(server: TestServer) {
  const ids = Array.from({ length: 200 }, (_, n) => `office${n}`)
  await server.own(async query => {
    const sql = `insert into app.people (velmo_id, display_name, password)
      select unnest($1::text[]), 'Somebody', (select password from app.people where velmo_id = 'annie')`
    await query(sql, [ids])
  })
  const start = performance.now()
  const refused = (await Promise.allSettled(ids.map(id => server.signIn(id)))).filter(
    ({ status }) => status === 'rejected',
  )
  return [
    { name: '200 sign-ins of one moment, until the last', value: performance.now() - start, unit: 'ms' },
    { name: 'refused of them', value: refused.length, unit: '' },
  ]
}

export default async function measure() {
  const server = await startTestServer({ proxied: true })
  try {
    await server.limit('messages', 1_000_000)
    const [ann, bob, eve] = await Promise.all(['annie', 'bobby', 'evelyn'].map(id => server.join(id)))
    await server.limit('changes', 60)
    return [
      ...(await attacked(server, eve!, ann!)),
      ...(await office(server)),
      ...(await amongStrangers(server, ann!, bob!)),
      ...(await oneAgainstOthers(server, eve!, ann!)),
    ]
  } finally {
    await server.close()
  }
}
