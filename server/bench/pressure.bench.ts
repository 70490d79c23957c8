/*
 * Measures how much one person's ordinary use slows down because of others. One part times a
 * message on its way to its reader, alone and with a thousand more subscribers connected. The
 * other times the chat list and a send, alone and beside heavy queries over a group of 200,000
 * messages. Both compare the same work on the same server, so the difference between the numbers
 * counts more than the numbers. The strangers come first, before the large group is laid and could
 * weigh on their result.
 */
import { setTimeout as pause } from 'node:timers/promises'
import WebSocket from 'ws'
import { good, listen, type Somebody, startTestServer, type TestServer } from '../testing'
import { nowInSeconds, tokensOf } from '../tokens'
import { attack } from './attack'

/**
 * Works on a copy, so the lists stay in the order of measuring.
 */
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
  // Gives the heavy queries something to work on: 200 more members and 200,000 messages, the
  // newest a minute old. The text is repeated 1 to 20 times, so bodies have 29 to 580 characters.
  // With the role set to replica, triggers don't run for each row.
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
  // A chat outside the large group, so what slows the other person down is the shared server and
  // not the size of their own chat.
  const chat = await good(other.db.rpc('saved_chat'))
  const ordinary = () =>
    timed(async () => {
      await good(other.db.rpc('list_conversations'))
      await good(
        other.db.from('messages').insert({ conversation_id: chat, body: 'Hello' }).select('id').single(),
      )
    })

  // Each is costly in its own way: whole rows with no limit, relations nested in relations,
  // patterns open at both ends, a sort by body, or an offset for which 199,000 rows are passed
  // over first. `%25` is a percent sign within a URL.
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
  // Asks `lasts` before each round, so a round that has begun is finished. The 20 ms of rest are
  // outside the timed part.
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

  // Is both the count and the sign of the end: 0 means that the requests still run, so the loop
  // below goes on until a count above 0 comes in.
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
  // The listener stays for the whole function, so `heard` holds the messages of earlier rounds
  // too.
  const chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  const { heard } = await listen(bob, `kiv:messages:${chat}:1`, { event: 'INSERT', table: 'messages' })
  const arrival = () =>
    timed(async () => {
      // Only growth from here on counts, as `heard` is never emptied. The time ends when both the
      // event and the answer to the send are there, whichever is later.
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
  // A warm-up whose result is dropped: what is slow only the first time would otherwise make
  // "alone" look worse than it is.
  await measured()
  const alone = await measured()

  // Sessions are inserted and their tokens signed here with the server's own secret, which spares
  // a thousand sign-ins. Each token names a session row that exists, and its 600 seconds have to
  // outlast the measuring.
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
  // No filter narrows these to a chat, so the strangers ask for changes in the whole of both
  // tables.
  const wishes = tables.map(table => ({ event: '*', schema: 'public', table }))
  const sockets = await Promise.all(
    strangers.map(async access_token => {
      const socket = new WebSocket(`${server.url.replace('http', 'ws')}/sb/realtime/v1/websocket?vsn=2.0.0`)
      // `send` throws on a socket that is still connecting.
      await new Promise(resolve => socket.once('open', resolve))
      // Listens before the join is sent, so the answer can't be missed. The first message of
      // whatever content counts as the answer.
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
  // Drops the connections without a closing handshake, and before the next part, which would
  // otherwise be measured with them still there.
  for (const socket of sockets) socket.terminate()
  return [
    { name: 'from a send to the other person, alone', value: alone, unit: 'ms' },
    { name: 'the same while 1,000 strangers are online', value: among, unit: 'ms' },
  ]
}

export default async function measure() {
  const server = await startTestServer()
  try {
    await server.limit('messages', 1_000_000)
    const [ann, bob, eve] = await Promise.all(['annie', 'bobby', 'evelyn'].map(id => server.join(id)))
    return [...(await amongStrangers(server, ann!, bob!)), ...(await oneAgainstOthers(server, eve!, ann!))]
  } finally {
    await server.close()
  }
}
