/*
 * Runs the live channels end to end: clients subscribe over a socket to a test server, and the
 * tests check what each of them hears. The server, the three people and the direct chat of ann and
 * bob are made once and not reset, so what one test leaves behind is there for the next. Most
 * tests subscribe with hear, change rows as a person or through server.own, wait with until for
 * what should come, and then call settled to show that nothing else came.
 */
import { connect } from 'node:net'
import { afterAll, beforeAll, expect, test } from 'vitest'
import WebSocket from 'ws'
import { good, listen, type Somebody, startTestServer, type TestServer, until, word } from './testing'

let server: TestServer
let ann: Somebody
let bob: Somebody
let eve: Somebody
let chat: string
beforeAll(async () => {
  server = await startTestServer()
  await server.limit('messages', 1000)
  ;[ann, bob, eve] = await Promise.all([server.join('annie'), server.join('bobby'), server.join('evelyn')])
  chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
})
afterAll(() => server.close())

const say = async (person: Somebody, body: string, conversation_id = chat) =>
  (await good(person.db.from('messages').insert({ conversation_id, body }).select('id').single())).id

/**
 * The extra wish for last_words is what settled waits for. Ears made with listen alone would keep
 * it waiting in vain.
 */
const hear = (person: Somebody, topic: string, ...wishes: object[]) =>
  listen(person, topic, ...wishes, { table: 'last_words' })

/** Everybody hears one thing more: by then what should have come is there, and so is what shouldn't. */
async function settled(...ears: { heard: { table: string }[] }[]) {
  // Counted before the mark is sent, so callers must first wait for all they expect: a wanted
  // change still on its way would fail the check just like an unwanted one.
  const before = ears.map(({ heard }) => heard.length)
  // One row for each person with only_for set, so it goes to them without asking the row rules.
  // Changes are told in the order of n, so whatever was written earlier arrives ahead of this
  // mark.
  await server.own(query =>
    query(
      "insert into app.changes (name, event, content, only_for) select 'last_words', 'INSERT', '{}', id from app.people",
    ),
  )
  await server.advance(0)
  await until(() => ears.every(({ heard }) => heard.at(-1)?.table === 'last_words'))
  for (const { heard } of ears) heard.pop()
  expect(ears.map(({ heard }) => heard.length)).toEqual(before)
}

test('changes reach those who may read the row, and nobody else', async () => {
  const filter = `conversation_id=eq.${chat}`
  const wishes = [
    { event: 'INSERT', table: 'messages', filter },
    { event: 'UPDATE', table: 'messages', filter },
    { event: 'DELETE', table: 'message_reactions', filter },
  ]
  const mine = await hear(bob, `kiv:messages:${chat}:1`, ...wishes)
  // Eve isn't in the chat. Her last two wishes carry no filter, so her silence must come from the
  // row rules and not from a wish that doesn't match.
  const spy = await hear(
    eve,
    `kiv:messages:${chat}:1`,
    ...wishes,
    { table: 'messages' },
    { table: 'conversation_members' },
  )
  const id = await say(ann, 'For Bob')
  await good(bob.db.from('message_reactions').insert({ message_id: id, emoji: '👍' }).select('emoji'))
  await bob.db.from('message_reactions').delete().eq('message_id', id)
  await ann.db.rpc('edit_message', { p_message: id, p_body: 'For Bob alone' })
  await ann.db.rpc('delete_message', { p_message: id })
  // Five changes are made, but nobody wished for the INSERT of a reaction, which leaves four.
  await until(() => mine.heard.length === 4)
  // A deleted message stays as a row with an empty body and deleted_at set, so it is heard as an
  // UPDATE. For a real DELETE the row comes in old and new is empty, hence the undefined body.
  expect(mine.heard.map(({ eventType, new: row }) => [eventType, row.body])).toEqual([
    ['INSERT', 'For Bob'],
    ['DELETE', undefined],
    ['UPDATE', 'For Bob alone'],
    ['UPDATE', ''],
  ])
  // The filter is held against the content of the deleted row, so that has to carry
  // conversation_id or the wish would not match.
  expect(mine.heard[1]!.old).toMatchObject({
    message_id: id,
    user_id: bob.id,
    emoji: '👍',
    conversation_id: chat,
  })
  expect(mine.heard[3]!.new.deleted_at).not.toBeNull()
  await settled(mine, spy)
  expect(spy.heard).toEqual([])
})

test('what comes before or while a channel joins is heard, or it says that there was something', async () => {
  const wish = { event: 'INSERT', table: 'messages', filter: `conversation_id=eq.${chat}` }
  let joins = 0
  async function join(person: Somebody, before = async () => {}) {
    // Taken before anything is said. If the join is answered after about 30 ms with a quiet_ms of
    // 12, the last change came at about 18, so late is true and the joiner knows to read again. A
    // quiet_ms of 900 would point to something older.
    const began = performance.now()
    await before()
    // A new topic each time, because joining a topic again on the same socket drops the earlier
    // channel, and all forty must go on listening.
    const { heard, channel } = await hear(person, `kiv:messages:${chat}:joining ${joins++}`, wish)
    const { response } = channel.joinPush.receivedResp as { response: { quiet_ms: number } }
    return { heard, late: response.quiet_ms <= performance.now() - began }
  }
  const ears: Awaited<ReturnType<typeof join>>[] = []
  for (let n = 0; n < 40; n++) {
    // The delay grows from 0 to nearly 10 ms, so that over the rounds the message falls at
    // different moments of the join.
    const said = new Promise(resolve => setTimeout(resolve, n / 4)).then(() => say(ann, 'Now'))
    const [ear] = await Promise.all([join(bob), said])
    ears.push(ear)
    // So that the next one has nothing to say of this.
    await new Promise(resolve => setTimeout(resolve, 50))
  }
  // An ear of round n should hear its own message and all later ones: 40 for the first, 1 for the
  // last. One that is late may have fewer, as it was told to read again.
  await until(() => ears.every(({ heard, late }, n) => late || heard.length === 40 - n))

  const speak = async () => {
    await say(ann, 'Before')
    await server.advance(0)
  }
  // Both join just after a message. Eve isn't in the chat, so her quiet_ms must not give away that
  // something was said there.
  expect([(await join(bob, speak)).late, (await join(eve, speak)).late]).toEqual([true, false])
  // Otherwise bob's forty and more channels would go on receiving each new message of the chat.
  await Promise.all([bob, eve].map(({ db }) => db.removeAllChannels()))
})

test('whoever joins hears when something last changed, but not of what they may not see', async () => {
  const channel = await server.makeChannel('News', ann, [eve])
  // Eve may know of her own arrival, so her quiet_ms counts from there. The second in between
  // outweighs the delay between the server's answer and the reading of since: with bob coming at
  // 1000 and her joining at 1250, she gets about 1250 against a since of about 300.
  await new Promise(resolve => setTimeout(resolve, 1000))
  const wish = { table: 'conversation_members', filter: `conversation_id=eq.${channel}` }
  const comes = performance.now()
  await server.own(query =>
    query('insert into conversation_members (conversation_id, user_id) values ($1, $2)', [channel, bob.id]),
  )
  await server.advance(0)
  await new Promise(resolve => setTimeout(resolve, 200))
  // Only the admins of a channel see who comes; a plain member saw themselves come.
  const quiet = async (person: Somebody) => {
    const { channel } = await listen(person, 'kiv:members:1:1', wish)
    const { response } = channel.joinPush.receivedResp as { response: { quiet_ms: number } }
    await person.db.removeAllChannels()
    return { ms: response.quiet_ms, since: performance.now() - comes }
  }
  const [owner, member] = [await quiet(ann), await quiet(eve)]
  // Bob's arrival was told after comes and before the pause of 200 ms, so the owner's value has to
  // lie between these two.
  expect(owner.ms).toBeGreaterThanOrEqual(200)
  expect(owner.ms).toBeLessThanOrEqual(owner.since)
  expect(member.ms).toBeGreaterThan(member.since)
})

test('what is mine alone reaches my other devices and nobody else', async () => {
  const wish = { table: 'conversation_members' }
  const phone = await hear(await server.signIn('annie'), 'kiv:conversations:1', wish)
  const other = await hear(bob, 'kiv:conversations:1', wish)
  await ann.db.rpc('set_muted', { p_conversation: chat, p_muted: true })
  await ann.db.rpc('pin_conversation', { p_conversation: chat, p_pinned: true })
  await ann.db.rpc('hide_conversation', { p_conversation: chat })
  await until(() => phone.heard.length === 3)
  await settled(phone, other)
  expect(phone.heard.every(({ new: row }) => row.user_id === ann.id)).toBe(true)
  expect(other.heard).toEqual([])
  // Unlike the three private settings above, last_read_at is also of interest to the other side,
  // so the change that follows has to reach bob.
  await say(bob, 'Seen?')
  await ann.db.rpc('mark_conversation_read', { p_conversation_id: chat })
  await until(() => other.heard.length === 1)
  expect(other.heard[0]!.new).toMatchObject({ user_id: ann.id, last_read_at: expect.any(String) })
})

test('of who has read, others hear until all of them know, and one’s own devices always', async () => {
  const readers = await Promise.all(['one', 'two', 'three'].map(id => server.join(`reader_${id}`)))
  const { id } = await good(ann.db.rpc('create_group', { p_title: 'Readers', p_member_ids: [] }))
  await server.own(query =>
    query('insert into conversation_members (conversation_id, user_id) select $1, unnest($2::uuid[])', [
      id,
      readers.map(reader => reader.id),
    ]),
  )
  await say(ann, 'Seen?', id)
  const wish = { table: 'conversation_members', event: 'UPDATE', filter: `conversation_id=eq.${id}` }
  const author = await hear(ann, 'kiv:messages:1:1', wish)
  const devices = await Promise.all(
    readers.map(async reader => hear(await server.signIn(reader.velmoId), 'kiv:messages:1:1', wish)),
  )
  // One after the other, because the order is checked below and the third reading is the one that
  // completes the group.
  for (const { db } of readers) await db.rpc('mark_conversation_read', { p_conversation_id: id })
  // Only the third reader's device gets all three changes, the last of them included, so it is the
  // one to wait for.
  await until(() => devices[2]!.heard.length === 3)
  await settled(author, ...devices)
  const who = ({ heard }: typeof author) => heard.map(({ new: row }) => row.user_id)
  const [one, two, three] = readers.map(reader => reader.id)
  // Once the third has read, everybody knows, so that change goes to the third's own devices
  // alone. The author and the other two stop at the second.
  expect([author, ...devices].map(who)).toEqual([
    [one, two],
    [one, two],
    [one, two],
    [one, two, three],
  ])
})

test('a thousand changes that wait are told in order, and of a poll’s only the newest', async () => {
  const p_options = ['Lake', 'Ridge']
  const poll = { p_conversation: chat, p_question: 'Where?', p_options, p_anonymous: true, p_multiple: false }
  const id = await good(ann.db.rpc('create_poll', { ...poll, p_correct: null }))
  const { heard, ...ears } = await hear(
    bob,
    'kiv:polls:1:1',
    { table: 'polls' },
    { event: 'UPDATE', table: 'messages' },
  )
  // The rows are numbered in their body, while the message itself stays as it is. A thousand don't
  // fit into batches of 300, so the order must also hold from one batch to the next.
  await server.own(async query => {
    await query(
      `insert into app.changes (name, event, content)
      select 'messages', 'UPDATE', to_jsonb(m) || jsonb_build_object('body', n)
      from generate_series(1, 1000) n, messages m where m.id = $1`,
      [id],
    )
    // Outdated poll changes are dropped only within a batch. These three wait together, so voters
    // 1 and 2 are left out and 3 is told.
    for (const voters of [1, 2, 3])
      await query('update polls set voters = $2 where message_id = $1', [id, voters])
  })
  // The thousand messages and at least one change of the poll.
  await until(() => heard.length > 1000)
  await settled({ heard, ...ears })
  const words = heard.filter(({ table }) => table === 'messages').map(({ new: row }) => Number(row.body))
  expect(words).toEqual(Array.from({ length: 1000 }, (_, n) => n + 1))
  expect(heard.filter(({ table }) => table === 'polls').map(({ new: row }) => row.voters)).toEqual([3])
})

test('a person who was removed hears of it', async () => {
  await eve.db.rpc('set_group_invites', { p_value: 'everyone' })
  const room = await good(ann.db.rpc('create_group', { p_title: 'Room', p_member_ids: [eve.id] }))
  const ears = await hear(eve, `kiv:members:${room.id}:1`, {
    event: 'DELETE',
    table: 'conversation_members',
  })
  // Eve's membership row is gone when this is told, yet she must hear of it, with the row as it
  // was before.
  await ann.db.rpc('delete_conversation', { p_conversation: room.id })
  await until(() => ears.heard.length > 0)
  await settled(ears)
  expect(ears.heard.map(({ old }) => old)).toMatchObject([
    { conversation_id: room.id, user_id: eve.id, role: 'member' },
  ])
})

test('typing is heard by members, in the sender’s own name', async () => {
  const topic = `kiv:typing:${chat}`
  const typists: string[] = []
  const join = (person: Somebody) =>
    new Promise<ReturnType<typeof person.db.channel>>((resolve, reject) => {
      const channel = person.db.channel(topic, { config: { broadcast: { self: false } } })
      channel
        .on('broadcast', { event: 'typing' }, ({ payload: { name, ...more } }) => {
          typists.push(`${person.velmoId} hears ${name}`)
          // The server builds the payload itself: the overlong kind becomes text, and the unknown
          // field more is dropped.
          expect(more).toEqual({ userId: expect.any(String), typing: expect.any(Boolean), kind: 'text' })
        })
        .subscribe(status => (status === 'SUBSCRIBED' ? resolve(channel) : reject(new Error(status))))
    })
  const [from] = [await join(ann), await join(bob)]
  await expect(join(eve)).rejects.toThrow('CHANNEL_ERROR')
  const type = (userId: string, name: string) =>
    from.send({
      type: 'broadcast',
      event: 'typing',
      payload: { userId, name, typing: true, kind: 'x'.repeat(1000), more: 'words' },
    })
  // Ann claims to be bob here, so the server drops it without a word. The next one carries her own
  // id and is heard, but under the name of her account, Annie, and not the Ann she sent.
  await type(bob.id, 'Bob')
  await type(ann.id, 'Ann')
  await until(() => typists.length > 0)
  // Until the channel is joined the library sends over HTTP.
  const send = (person: Somebody, name: string) =>
    fetch(`${server.url}/sb/realtime/v1/api/broadcast`, {
      method: 'POST',
      headers: { authorization: `Bearer ${person.token}` },
      body: JSON.stringify({ messages: [{ topic, event: 'typing', payload: { userId: person.id, name } }] }),
    })
  await send(eve, 'Eve')
  await server.own(query => query('insert into app.bans values ($1, $2)', [chat, ann.id]))
  await send(ann, 'Ann')
  await server.own(query => query('delete from app.bans'))
  // Sent over HTTP there is no channel to leave out, so bob hears himself in spite of self being
  // false.
  expect((await send(bob, 'Bobby')).status).toBe(202)
  await until(() => typists.length === 3)
  // Ann's one message over the socket reaches bob, and bob's over HTTP reaches both. Eve's and the
  // one ann sent while banned reach nobody. Sorted, as the order between two sockets isn't fixed.
  expect(typists.sort()).toEqual(['annie hears Bobby', 'bobby hears Annie', 'bobby hears Bobby'])
})

test('a subscription to a table that isn’t here joins and stays silent', async () => {
  const ears = await hear(ann, 'kiv:game:1:1', { table: 'game_sessions' })
  await say(ann, 'Hello')
  await settled(ears)
})

test('an ended session is cut off, and comes back no more', async () => {
  const phone = await server.signIn('bobby')
  // A token of another session, even one that has ended, doesn't carry the channel on.
  const earlier = await server.signIn('bobby')
  await earlier.db.auth.signOut({ scope: 'local' })
  const states: string[] = []
  await new Promise<void>(resolve =>
    phone.db
      .channel('kiv:conversations:9')
      .on('postgres_changes', { event: '*', schema: 'public', table: 'messages' }, () => {})
      .subscribe(status => {
        states.push(status)
        resolve()
      }),
  )
  // The server must ignore this token. If the channel took on the earlier session, the end of the
  // phone's own session would no longer find it.
  await phone.db.realtime.setAuth(earlier.token)
  expect(await good(bob.db.rpc('revoke_other_devices'))).toBeGreaterThan(0)
  await until(() => states.length > 1)
  // Exactly these two: the callback goes on collecting after the promise is resolved, so a
  // successful rejoin would show up as a second SUBSCRIBED.
  expect(states).toEqual(['SUBSCRIBED', 'CHANNEL_ERROR'])
  expect(await word(phone.db.rpc('list_conversations'))).toBe('session_revoked')
})

test('nonsense on the socket costs its sender the connection, nobody else anything', async () => {
  const ears = await listen(bob, 'kiv:conversations:2', { event: 'INSERT', table: 'messages' })
  // Each fails at another point of readFrame. The buffer 3, 255, 1 has the right kind, but its
  // lengths point past the end, so the payload is an empty text that JSON.parse refuses.
  for (const nonsense of ['{', '[]', 'null', '[1,2,3,4]', Buffer.from([3, 255, 1]), Buffer.alloc(0)]) {
    const socket = new WebSocket(`${server.url.replace('http', 'ws')}/sb/realtime/v1/websocket?vsn=2.0.0`)
    await new Promise(resolve => socket.once('open', resolve))
    const closed = new Promise(resolve => socket.once('close', resolve))
    socket.send(nonsense)
    await closed
  }
  // One wish more than the hundred that a channel may have.
  const greedy = listen(ann, 'kiv:all', ...Array.from({ length: 101 }, () => ({ table: 'messages' })))
  await expect(greedy).rejects.toThrow('Too many')
  // A pass whose signature has as many letters as a right one, but more bytes.
  const pass = `${ann.token.split('.')[0]}.x.${'é'.repeat(43)}`
  const stray = new WebSocket(`${server.url.replace('http', 'ws')}/lk/rtc?access_token=${encodeURI(pass)}`)
  expect(await new Promise(resolve => stray.once('error', ({ message }) => resolve(message)))).toContain(
    '401',
  )
  // A caller who leaves before they are turned away.
  for (let n = 0; n < 20; n++) {
    const { port } = new URL(server.url)
    // Without a listener the error of a broken connection would be thrown and end the test run.
    const caller = connect(Number(port), 'localhost').on('error', () => {})
    const ended = new Promise(resolve => caller.once('close', resolve))
    // The reset waits until the request is written, so the server has something to answer while
    // its caller is already gone. Twenty rounds vary the timing.
    caller.write(
      'GET /lk/rtc? HTTP/1.1\r\nHost: x\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n',
      () => caller.resetAndDestroy(),
    )
    await ended
  }
  // Bob's channel was opened before all of this, so hearing the message shows that both the server
  // and his connection came through.
  await say(ann, 'Still here')
  await until(() => ears.heard.length === 1)
})
