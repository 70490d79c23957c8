/*
 * Measures heavy but ordinary use: 200 sign-ins at one moment, a long import, and a bot that
 * writes to 200 people. Beside the time, each part counts what was refused, so a limit that is too
 * tight shows up as a number and not as a failed run. The parts run one after another on one
 * server. People and chats in bulk are inserted by SQL, so that making them isn't part of what is
 * timed.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { good, type Somebody, startTestServer, type TestServer } from '../testing'

/** An office that comes to work: one address, one moment. */
async function office(server: TestServer) {
  const ids = Array.from({ length: 200 }, (_, n) => `office${n}`)
  // Copies the stored password of `annie`, who must have joined before, so each of the 200 can
  // sign in as she does.
  await server.own(async query => {
    const sql = `insert into app.people (velmo_id, display_name, password)
      select unnest($1::text[]), 'Somebody', (select password from app.people where velmo_id = 'annie')`
    await query(sql, [ids])
  })
  const start = performance.now()
  // `allSettled` waits for the last one even if some are rejected; `Promise.all` would stop at the
  // first refusal and the time would be too short.
  const refused = (await Promise.allSettled(ids.map(id => server.signIn(id)))).filter(
    ({ status }) => status === 'rejected',
  )
  return [
    { name: '200 sign-ins of one moment, until the last', value: performance.now() - start, unit: 'ms' },
    { name: 'refused of them', value: refused.length, unit: '' },
  ]
}

/** `ROWS=200000` is what one may bring in a day. */
const IMPORTED = Number(process.env.ROWS) || 20_000

/** A history comes in as the app sends it, and a bot answers a crowd: neither is told to stop. */
async function honest(server: TestServer, ann: Somebody, bob: Somebody) {
  const p_conversation = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  const start = performance.now()
  let refused = 0
  // Calls are whole: 20,000 rows are 100 calls, and a `ROWS` of 500 becomes three calls with 600
  // rows.
  for (let from = 0; from < IMPORTED; from += 200) {
    // Keys and times run on from call to call, so no two rows are alike: with `from` 200 and n 5
    // the key is 205 and the time 03:25 on the first day of 2015.
    const p_rows = Array.from({ length: 200 }, (_, n) => ({
      k: `${from + n}`,
      t: new Date(Date.UTC(2015) + (from + n) * 60_000).toISOString(),
      a: 'Bob',
      m: n % 2 === 0,
      b: `Are you up for a walk later? ${from + n}`,
    }))
    // A refused call is counted and not sent again, so the import goes on with the next 200.
    const { error } = await ann.db.rpc('import_messages', { p_conversation, p_source: 'whatsapp', p_rows })
    if (error) refused++
  }
  const imported = performance.now() - start

  const body = { name: 'Bot', handle: 'crowd_bot' }
  const bot = await good(ann.db.functions.invoke('create-bot', { body }))
  const chats = await server.own(async query => {
    await query('set local session_replication_role = replica')
    // The id of each reader is also the id of their chat, so the steps can tie their rows together
    // without a lookup, and `number_of` can be asked with it at the end. `least` and `greatest`
    // put the pair in one fixed order. Steps that write are run to their end even if nothing reads
    // from them.
    return query(
      `with people as (
        insert into app.people (velmo_id, display_name) select 'reader' || n, 'Reader' from generate_series(1, 200) n
        returning id
      ), chats as (
        insert into conversations (id, kind) select id, 'dm' from people returning id
      ), pairs as (
        insert into app.direct_chats select least(id, $1), greatest(id, $1), id from chats
      ), members as (
        insert into conversation_members (conversation_id, user_id) select id, unnest(array[id, $1]) from chats
      ), said as (
        insert into messages (conversation_id, sender_id, created_at, body) select id, id, app.now(), '/start' from chats
      ) select app.number_of(id) as chat_id from people`,
      [bot.id],
    )
  })
  // The moment the greetings begin, taken after the chats are laid.
  const answered = performance.now()
  let lost = 0
  for (const { chat_id } of chats) {
    // A 429 means wait: the same greeting is sent again after a second, up to 21 times in all.
    // Another status ends the tries at once, and is counted unless it is 200.
    for (let tries = 0; ; tries++) {
      const options = { method: 'POST', headers: { 'content-type': 'application/json' } }
      const given = { ...options, body: JSON.stringify({ chat_id, text: 'Welcome' }) }
      const { status } = await fetch(`${server.url}/botapi/bot${bot.token}/sendMessage`, given)
      if (status !== 429 && status !== 200) lost++
      if (status !== 429 || tries === 20) break
      await pause(1000)
    }
  }
  return [
    { name: `an import of ${IMPORTED} messages`, value: imported / 1000, unit: 's' },
    { name: 'refused of its calls', value: refused, unit: '' },
    { name: 'a bot that greets 200 people', value: (performance.now() - answered) / 1000, unit: 's' },
    { name: 'refused of its greetings', value: lost, unit: '' },
  ]
}

export default async function measure() {
  const server = await startTestServer()
  try {
    const [ann, bob] = await Promise.all([server.join('annie'), server.join('bobby')])
    // Comes after the joins, which are thus not held to it; `office` also needs `annie` to be
    // there.
    await server.limit('changes', 60)
    return [...(await office(server)), ...(await honest(server, ann, bob))]
  } finally {
    await server.close()
  }
}
