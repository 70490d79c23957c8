import { setTimeout as pause } from 'node:timers/promises'
import WebSocket from 'ws'
import type { Row } from '../database'
import { good, listen, type Somebody, startTestServer, type TestServer } from '../testing'
import { nowInSeconds, tokensOf } from '../tokens'
import { attack } from './attack'

/** `SIZE=0.05` for a look at the lines without the load. */
const SIZE = Number(process.env.SIZE) || 1
const of = (count: number) => Math.max(10, Math.round(count * SIZE))

async function timed(call: () => PromiseLike<unknown>): Promise<number> {
  const start = performance.now()
  await call()
  return performance.now() - start
}

/** Past all rules and triggers. */
const lay = (server: TestServer, sql: string, ...values: unknown[]) =>
  server.own(async query => {
    await query('set local session_replication_role = replica')
    return query(sql, values)
  })

async function crowdOf(server: TestServer, count: number): Promise<string[]> {
  const made = await lay(
    server,
    `insert into app.people (velmo_id, display_name) select 'crowd' || n, 'Crowd' from generate_series(1, $1::int) n
    returning id`,
    count,
  )
  return made.map(({ id }) => id)
}

const fill = (server: TestServer, place: string, crowd: string[]) =>
  lay(
    server,
    `with people as (select unnest($2::uuid[]) as id), state as (
      insert into app.member_state (conversation_id, user_id) select $1, id from people
    ) insert into conversation_members (conversation_id, user_id) select $1, id from people`,
    place,
    crowd,
  )

/** Tokens of sessions that nobody had to sign in for. */
async function signedIn(server: TestServer, people: string[]): Promise<string[]> {
  const [secret] = await server.own(query => query('select value from app.secret'))
  const tokens = tokensOf(secret!.value)
  const exp = nowInSeconds() + 3600
  const sessions = await lay(
    server,
    'insert into app.sessions (user_id) select unnest($1::uuid[]) returning id, user_id',
    people,
  )
  return sessions.map(({ id, user_id }) =>
    tokens.sign({ sub: user_id, session_id: id, role: 'authenticated', exp }),
  )
}

/** Two people who write to each other: until when a message arrives, again and again. */
async function twoWriters(ann: Somebody, bob: Somebody) {
  const conversation_id = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  const wish = { event: 'INSERT', table: 'messages', filter: `conversation_id=eq.${conversation_id}` }
  const { heard } = await listen(bob, `kiv:messages:${conversation_id}:1`, wish)
  const say = () => good(ann.db.from('messages').insert({ conversation_id, body: 'Hi' }).select('id'))
  const arrival = () =>
    timed(async () => {
      const before = heard.length
      await say()
      while (heard.length === before) await pause(1)
    })
  return async (lasts: () => boolean) => {
    const times: number[] = []
    while (lasts()) {
      times.push(await arrival())
      await pause(50)
    }
    return Math.max(...times)
  }
}

async function during(slowest: (lasts: () => boolean) => Promise<number>, work: Promise<unknown>) {
  let done = false
  void work.finally(() => {
    done = true
  })
  const others = await slowest(() => !done)
  await work
  return others
}

async function largePlaces(
  server: TestServer,
  ann: Somebody,
  slowest: (lasts: () => boolean) => Promise<number>,
) {
  const crowd = await crowdOf(server, of(100_000))
  const channel = await server.makeChannel('News', ann)
  await fill(server, channel, crowd)
  await lay(
    server,
    `with posts as (
      insert into messages (conversation_id, sender_id, created_at, body)
      select $1, $2, app.now() - n * interval '1 minute', 'Post ' || n from generate_series(1, 60) n returning id
    ) insert into message_reactions (message_id, user_id, emoji, conversation_id)
    select posts.id, fan, '👍', $1 from posts, unnest($3::uuid[]) fan`,
    channel,
    ann.id,
    crowd.slice(0, of(1000)),
  )
  const { id: group } = await good(ann.db.rpc('create_group', { p_title: 'Crowd', p_member_ids: [] }))
  await lay(server, 'delete from conversation_members where conversation_id = $1', group)
  await fill(server, group, crowd.slice(0, of(15_000)))
  await lay(
    server,
    "insert into conversation_members (conversation_id, user_id, role) values ($1, $2, 'owner')",
    group,
    ann.id,
  )
  await server.own(query => query('analyze'))

  const results: { name: string; value: number; unit: string }[] = []
  const open = async (name: string, id: string) => {
    let row: Row = {}
    const value = await timed(async () => {
      row = await good(ann.db.from('conversations').select('id, membership').eq('id', id).single())
      const columns = 'id, body, reaction_counts, message_stats(views)'
      await good(ann.db.from('messages').select(columns).eq('conversation_id', id).limit(60))
    })
    const { count, members } = row.membership
    const role = members.find(({ user_id }: Row) => user_id === ann.id)?.role
    results.push({ name: `${name}, as its ${role} among ${count}`, value, unit: 'ms' })
  }
  await open('a channel with lively posts opens', channel)
  await open('a group opens', group)
  results.push({
    name: 'the list of the channel’s members',
    value: await timed(() => good(ann.db.rpc('list_members', { p_conversation: channel }))),
    unit: 'ms',
  })

  const poll = { p_conversation: group, p_question: 'Where?', p_options: ['Lake', 'Ridge'], p_correct: null }
  const p_message = await good(ann.db.rpc('create_poll', { ...poll, p_anonymous: true, p_multiple: false }))
  await lay(
    server,
    "insert into app.votes (message_id, user_id, choices) select $1, unnest($2::uuid[]), '{0}'",
    p_message,
    crowd.slice(100),
  )
  const voters = await signedIn(server, crowd.slice(0, Math.min(100, of(15_000))))
  const given = { tokens: voters, path: '/sb/rest/v1/rpc/vote_poll', body: { p_message, p_choices: [1] } }
  let all = 0
  const voted = attack(server, 'crowd', ann, given).then(ms => {
    all = ms
  })
  const others = await during(slowest, voted)
  results.push({ name: `${voters.length} people vote at once`, value: all, unit: 'ms' })
  results.push({ name: 'the slowest message of others meanwhile', value: others, unit: 'ms' })
  return { results, crowd, channel }
}

async function deletedChat(
  server: TestServer,
  ann: Somebody,
  slowest: (lasts: () => boolean) => Promise<number>,
) {
  const eve = await server.join('evelyn')
  const lasting = await good(ann.db.rpc('saved_chat'))
  const chat = await good(eve.db.rpc('open_dm', { p_other: ann.id }))
  const write = `insert into messages (conversation_id, sender_id, created_at, body, message_type)
    select $1, $2, app.now() - n * interval '1 second', 'Text ' || n, $4 from generate_series($3::int, $5::int) n returning id`
  const [texts, photos, films, hidden] = [of(20_000), of(2000), of(20_000), of(120_000)]
  await lay(server, write, chat, ann.id, 1, 'text', texts)
  await lay(
    server,
    `with sent as (${write}), stored as (
      insert into app.stored_files (bucket, path, owner_id, mime, size)
      select 'attachments', $1 || '/' || id || '.jpg', $2, 'image/jpeg', 1 from sent
    ) insert into message_attachments (message_id, storage_path, mime_type)
    select id, $1 || '/' || id || '.jpg', 'image/jpeg' from sent`.replaceAll('$1 ||', '$1::text ||'),
    chat,
    ann.id,
    texts + 1,
    'image',
    texts + photos,
  )
  await lay(
    server,
    `insert into app.service_files (owner_id, conversation_id, kind, size, ext)
    select $2, $1, 'video', 1, 'mp4' from generate_series(1, $3::int)`,
    lasting,
    ann.id,
    films,
  )
  await lay(
    server,
    `with sent as (${write}) insert into message_hidden (user_id, message_id, conversation_id) select $2, id, $1 from sent`,
    lasting,
    ann.id,
    1,
    'text',
    hidden,
  )
  await server.own(query => query('analyze'))
  let all = 0
  const gone = timed(async () => {
    const { error } = await eve.db.rpc('delete_conversation', { p_conversation: chat })
    if (error) throw error
  }).then(ms => {
    all = ms
  })
  const others = await during(slowest, gone)
  return [
    { name: `a chat of ${texts} texts and ${photos} photos is deleted`, value: all / 1000, unit: 's' },
    { name: 'the slowest message of others meanwhile', value: others, unit: 'ms' },
  ]
}

/** Each has the chat list open, and reads the new post at some moment of a minute. */
async function readPost(
  server: TestServer,
  ann: Somebody,
  slowest: (lasts: () => boolean) => Promise<number>,
  { crowd, channel }: { crowd: string[]; channel: string },
) {
  const tokens = await signedIn(server, crowd.slice(0, of(2000)))
  const wishes = ['messages', 'conversation_members'].map(table => ({ event: '*', schema: 'public', table }))
  const sockets: WebSocket[] = []
  for (const access_token of tokens) {
    const socket = new WebSocket(`${server.url.replace('http', 'ws')}/sb/realtime/v1/websocket?vsn=2.0.0`)
    await new Promise(resolve => socket.once('open', resolve))
    const joined = new Promise(resolve => socket.once('message', resolve))
    const payload = { access_token, config: { postgres_changes: wishes } }
    socket.send(JSON.stringify(['1', '1', 'realtime:kiv:conversations:1', 'phx_join', payload]))
    await joined
    sockets.push(socket)
  }
  await good(ann.db.from('messages').insert({ conversation_id: channel, body: 'News!' }).select('id'))
  const read = async (token: string) => {
    await pause(Math.random() * 60_000 * Math.min(1, SIZE * 2))
    const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' }
    const body = JSON.stringify({ p_conversation_id: channel })
    const answer = await fetch(`${server.url}/sb/rest/v1/rpc/mark_conversation_read`, {
      method: 'POST',
      headers,
      body,
    })
    if (!answer.ok) throw new Error(await answer.text())
  }
  const others = await during(slowest, Promise.all(tokens.map(read)))
  for (const socket of sockets) socket.terminate()
  return { name: `the slowest while ${tokens.length} people read a new post`, value: others, unit: 'ms' }
}

/** What large places cost those in them, and two people who have nothing to do with them. */
export default async function measure() {
  const server = await startTestServer()
  try {
    await server.limit('messages', 1_000_000)
    const [ann, bob, carl] = await Promise.all(['annie', 'bobby', 'carla'].map(id => server.join(id)))
    const slowest = await twoWriters(bob!, carl!)
    const end = Date.now() + 3000
    const usual = await slowest(() => Date.now() < end)
    const { results, ...place } = await largePlaces(server, ann!, slowest)
    return [
      { name: 'the slowest message of two people, usually', value: usual, unit: 'ms' },
      ...results,
      ...(await deletedChat(server, ann!, slowest)),
      await readPost(server, ann!, slowest, place),
    ]
  } finally {
    await server.close()
  }
}
