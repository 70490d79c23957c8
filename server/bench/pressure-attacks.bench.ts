/*
 * Puts a test server under one kind of load after another, sent in the name of one person, and
 * watches what that does to another. The setup makes what the loads need: a shared group with
 * messages, a call, and bots that are members. While a load runs, a loop times ordinary requests
 * in turn and samples the memory of this process. Each load yields two results: the slowest answer
 * and the growth of memory over its own start.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { good, type Somebody, startTestServer, type TestServer } from '../testing'
import { attack } from './attack'

/**
 * A call that rejects gives no time: the error passes on to whoever waits for it.
 */
async function timed(call: () => PromiseLike<unknown>): Promise<number> {
  const start = performance.now()
  await call()
  return performance.now() - start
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
  // The last query gives one row with `chat_id`, which is later spread into what the bots' load is
  // given, beside their tokens.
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

  // Her messages go to a chat of her own, not to the room whose row is locked.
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
  // `before` is read anew for each load, so memory that an earlier one left in use isn't counted
  // again: from 300 MB to a peak of 420 MB is 120.
  for (const [name, given, beside] of attacks) {
    const before = process.memoryUsage().rss
    let [slowest, most, sent] = [0, before, 0]
    // A load without `beside` puts `undefined` here, which `Promise.all` takes as done.
    const over = Promise.all([attack(server, name, eve, given), beside?.()]).then(([count]) => {
      sent = count
    })
    let lasts = true
    void over.finally(() => {
      lasts = false
    })
    // Gives the load time to get going, so that the first samples aren't of an idle server.
    await pause(300)
    // The flag is looked at between rounds, so a round that has begun is finished and counted even
    // if the load ends meanwhile.
    while (lasts) {
      for (const work of others) slowest = Math.max(slowest, await timed(work))
      most = Math.max(most, process.memoryUsage().rss)
      await pause(50)
    }
    // Brings a failure of the load up here, and comes after `sent` has been set.
    await over
    told.push({ name: `${name} (${sent}): the slowest answer for others`, value: slowest, unit: 'ms' })
    told.push({ name: `${name}: memory`, value: (most - before) / megabyte, unit: 'MB' })
  }
  return told
}

export default async function measure() {
  const server = await startTestServer({ proxied: true })
  try {
    await server.limit('messages', 1_000_000)
    const [ann, eve] = await Promise.all([server.join('annie'), server.join('evelyn')])
    // Set after both have joined, so that joining doesn't fall under it.
    await server.limit('changes', 60)
    return await attacked(server, eve, ann)
  } finally {
    await server.close()
  }
}
