/*
 * Tests calls from the ringing row in the database to the relay's room. A call starts as an
 * inserted call_sessions row; a person then asks for a pass and opens a WebSocket with it, and
 * what the relay says there is collected for the assertions. Time is moved by the server's own
 * clock rather than waited for, while effects that arrive over sockets are polled with until. The
 * three people live through the whole run, so whatever a test changes about them has to be undone
 * or do no harm to the next.
 */
import {
  AddTrackRequest,
  SessionDescription,
  SignalRequest,
  SignalResponse,
  UpdateParticipantMetadata,
} from '@livekit/protocol'
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest'
import { RTCPeerConnection } from 'werift'
import WebSocket from 'ws'
import { openDatabase } from '../database'
import {
  good,
  listen,
  type Somebody,
  startAlone,
  startTestServer,
  type TestServer,
  until,
  word,
} from '../testing'

/**
 * The server and the people last for the whole file; chat and room are set anew before each test.
 */
let server: TestServer
let ann: Somebody
let bob: Somebody
let eve: Somebody
let chat: string
let room: string

beforeAll(async () => {
  server = await startTestServer()
  ;[ann, bob, eve] = await Promise.all([server.join('annie'), server.join('bobby'), server.join('evelyn')])
  // Both let everyone invite them, because Ann puts them into a new group before each test.
  for (const { db } of [bob, eve]) await db.rpc('set_group_invites', { p_value: 'everyone' })
  for (const name of ['calls', 'groups']) await server.limit(name, 1000)
})
afterAll(() => server.close())

beforeEach(async () => {
  chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
  const members = { p_title: 'Room', p_member_ids: [bob.id, eve.id] }
  room = (await good(ann.db.rpc('create_group', members))).id
})

/**
 * The default chat is read at each call, so it is the one of the current test. Inserting the row
 * is all it takes to ring.
 */
const ring = async (conversation_id = chat, { db } = ann): Promise<string> =>
  (await good(db.from('call_sessions').insert({ conversation_id }).select('id').single())).id
/**
 * Gives null when the server accepted it, otherwise the word of the refusal.
 */
const finish = ({ db }: Somebody, p_call_id: string, p_missed: boolean) =>
  word(db.rpc('finish_call', { p_call_id, p_missed }))
const history = async ({ db }: Somebody, id: string) =>
  (await good(db.rpc('list_calls'))).find((row: { id: string }) => row.id === id)
const statusOf = async (id: string) =>
  (await good(ann.db.from('call_sessions').select('status').eq('id', id).single())).status

/**
 * A refusal comes back as a value, { refused: 409 } for example, so tests can compare it. Without
 * a callId the field drops out of the JSON body, and `more` can add to or replace the fields.
 */
async function passFor({ db }: Somebody, conversationId: string, callId?: string, more = {}) {
  const body = { conversationId, callId, video: false, ...more }
  const { data, error } = await db.functions.invoke('call-token', { body })
  return error ? { refused: error.context.status } : data
}

/** Enters a call's room and answers what the relay says, in order. */
async function enter(person: Somebody, conversation: string, call: string, more = {}) {
  // This needs a pass that is granted: a refusal has no serverUrl, and the socket would get a
  // useless address.
  const { serverUrl, token } = await passFor(person, conversation, call, more)
  const socket = new WebSocket(`${serverUrl}/rtc?access_token=${token}`)
  const heard: NonNullable<SignalResponse['message']>[] = []
  socket.on('message', data => heard.push(SignalResponse.fromBinary(new Uint8Array(data as Buffer)).message))
  // Waiting for the first message makes `first` certain to exist. The list goes on growing
  // afterwards, and has() looks at it afresh each time.
  await until(() => heard.length > 0)
  const has = (kind: string) => heard.some(message => message.case === kind)
  return { socket, heard, has, first: heard[0]! }
}

test('a call ends as what it was, once, and stands so in the history of both', async () => {
  // The same flag means different things: from the person called it is a decline at 0 seconds but
  // a missed call after 41, and from the caller it is a missed call at once.
  const cases: [by: Somebody, missed: boolean, afterMs: number, status: string][] = [
    [bob, true, 0, 'declined'],
    [bob, true, 41_000, 'missed'],
    [ann, true, 0, 'missed'],
    [ann, false, 0, 'ended'],
  ]
  for (const [by, missed, afterMs, status] of cases) {
    const call = await ring()
    await server.advance(afterMs)
    expect(await finish(by, call, missed)).toBeNull()
    // The other side then says the opposite. It is accepted without an error, yet the first
    // outcome stands.
    expect(await finish(by === ann ? bob : ann, call, !missed)).toBeNull()
    expect(await statusOf(call)).toBe(status)
    // A declined call counts as missed in the history too. The duration is 0 even after 41
    // seconds, since nobody entered the room.
    const row = { title: 'Bobby', incoming: false, missed: status !== 'ended', duration_seconds: 0 }
    expect(await history(ann, call)).toMatchObject(row)
    expect(await history(bob, call)).toMatchObject({ ...row, title: 'Annie', incoming: true })
  }
})

const answer = ({ db }: Somebody, p_call_id: string, p_device: string) =>
  good(db.rpc('answer_call', { p_call_id, p_device }))

test('an unanswered call ends by itself, and of a person’s devices the first one takes it', async () => {
  const call = await ring()
  // The caller's own answer takes nothing. Then "phone" gets the call, "desk" is refused, and
  // "phone" may ask again and still hears true.
  const taken = [await answer(ann, call, 'caller')]
  for (const device of ['phone', 'desk', 'phone']) taken.push(await answer(bob, call, device))
  expect(taken).toEqual([true, true, false, true])
  const read = ann.db.from('call_sessions').select('answered_device').eq('id', call).single()
  expect(await good(read)).toEqual({ answered_device: 'phone' })
  // Taking the call on a device is not entering its room, so after 61 seconds it still ends as
  // missed.
  await server.advance(61_000)
  expect(await statusOf(call)).toBe('missed')
})

test('a group’s call that was taken on one device goes on ringing for the others alone', async () => {
  const wish = { table: 'call_sessions', event: 'UPDATE' }
  // Both listen before the call rings, or an early update could slip by.
  const [bobs, eves] = [await listen(bob, 'bobs', wish), await listen(eve, 'eves', wish)]
  const call = await ring(room)
  // In a group a second device of the same person is not refused, unlike in a direct chat.
  expect([await answer(bob, call, 'phone'), await answer(bob, call, 'desk')]).toEqual([true, true])
  await finish(ann, call, false)
  const devices = ({ heard }: typeof bobs) => heard.map(({ new: row }) => row.answered_device)
  // Bob hears his two answers and the end, Eve the end alone. That last row names no device.
  await until(() => bobs.heard.length === 3 && eves.heard.length === 1)
  expect([devices(bobs), devices(eves)]).toEqual([['phone', 'desk', null], [null]])
})

test('a call that rings ends when its caller signs out, and goes on when another device of theirs does', async () => {
  // Two more sessions of Ann's account. Her first one stays signed in, and statusOf reads through
  // it.
  const [desk, phone] = await Promise.all([server.signIn('annie'), server.signIn('annie')])
  const call = await ring(chat, desk)
  // The local scope ends this one session and leaves the account's others.
  await phone.db.auth.signOut({ scope: 'local' })
  expect(await statusOf(call)).toBe('active')
  await desk.db.auth.signOut({ scope: 'local' })
  expect(await statusOf(call)).toBe('missed')
})

test('a pass is for the members of a running call, and each call has its own room', async () => {
  // No call runs yet, so even a member gets 409. An outsider to the chat gets 403 below, although
  // that call is running.
  expect(await passFor(ann, chat)).toEqual({ refused: 409 })
  const [first, second] = [await ring(), await ring()]
  expect(await passFor(eve, chat, first)).toEqual({ refused: 403 })
  const theirs = await good(
    bob.db
      .from('device_keys')
      .insert({ public_key: btoa('k'.repeat(32)) })
      .select('id')
      .single(),
  )
  // Ann names a key that belongs to Bob. Her pass is granted all the same, but the attributes that
  // others see carry just the e2ee value.
  const mine = await enter(ann, chat, first, { e2ee: '0123456789abcdef', deviceKey: theirs.id })
  const { serverUrl } = await passFor(ann, chat, first)
  expect(serverUrl).toMatch(/^ws:.*\/lk$/)
  // The order matters: Ann and Bob each come first into a different room and see nobody, and Bob
  // then finds Ann in hers.
  const alone = await enter(bob, chat, second)
  const joined = await enter(bob, chat, first)
  const others = ({ first: message }: typeof mine) =>
    message.case === 'join'
      ? message.value.otherParticipants.map(({ name, attributes }) => [name, attributes])
      : null
  // Somebody else's key is nobody's word.
  expect([others(mine), others(alone), others(joined)]).toEqual([
    [],
    [],
    [['Annie', { e2ee: '0123456789abcdef' }]],
  ])
  // Ending the first call empties its room, while Bob's seat in the second call of the same chat
  // stays.
  await finish(ann, first, false)
  await until(() => mine.has('leave') && joined.has('leave'))
  expect(alone.has('leave')).toBe(false)
  expect(await passFor(ann, chat, first)).toEqual({ refused: 409 })
  // An account's token is no pass: the relay turns it away before the socket opens.
  const stray = new WebSocket(`${serverUrl}/rtc?access_token=${ann.token}`)
  const refusal = await new Promise(resolve => stray.on('error', error => resolve(error.message)))
  expect(refusal).toContain('401')
  alone.socket.close()
})

test('a caller whose line broke is found by whoever answers, and the call was no missed one', async () => {
  const call = await ring()
  const lost = await enter(ann, chat, call)
  // The first socket is never closed here. Entering again is what makes the relay send it away, so
  // that Bob finds one Annie and not two.
  const back = await enter(ann, chat, call)
  await until(() => lost.has('leave'))
  const answered = await enter(bob, chat, call)
  const there =
    answered.first.case === 'join' && answered.first.value.otherParticipants.map(({ name }) => name)
  expect(there).toEqual(['Annie'])
  await until(() => back.has('update'))
  for (const { socket } of [back, answered]) socket.close()
  // Closing a socket returns before the server has cleared the seat, so the table is polled until
  // it is empty.
  const seats = () => server.own(query => query('select id from app.call_seats where call_id = $1', [call]))
  await until(async () => !(await seats()).length)
  // Ann says it was missed, but both had been in the room, and that decides: the call is "ended".
  await finish(ann, call, true)
  expect(await statusOf(call)).toBe('ended')
})

test('a call lasted until the server ended, however late it is back', async () => {
  const call = await ring()
  for (const person of [ann, bob]) await enter(person, chat, call)
  await server.advance(60_000)
  // A second connection to the same database, since the server's own is gone while the clock is
  // moved.
  const meanwhile = openDatabase(server.copy)
  const back = server.restart(1000)
  const answers = () =>
    fetch(server.url).then(
      () => true,
      () => false,
    )
  // The shift has to wait until the server no longer answers, or it would live through those ten
  // hours with the call open.
  await until(async () => !(await answers()))
  await meanwhile.own(query => query("update app.clock set shift = shift + interval '10 hours'"))
  await meanwhile.close()
  await back
  // There is time to come back to it.
  expect(await statusOf(call)).toBe('active')
  // Nobody came back, so after 31 seconds the call is over. Its length is the minute before the
  // restart, with neither the ten hours nor this wait added.
  await server.advance(31_000)
  const { duration_seconds } = (await history(ann, call))!
  expect([60, 61, 62]).toContain(duration_seconds)
})

test('a device that comes back is sealed only as its new pass has it, and never again once it gave that up', async () => {
  const call = await ring()
  // Bob stays in the call while Ann's connections replace each other.
  const watcher = await enter(bob, chat, call)
  const sealed = { e2ee: '0123456789abcdef' }
  // Enters sealed, sends attributes, and waits for the relay's reply so that they have been taken
  // in. Then it enters again with another pass and returns what the relay holds about Ann herself.
  const shownAfter = async (said: Record<string, string>, more = {}) => {
    const { socket, has } = await enter(ann, chat, call, sealed)
    const value = new UpdateParticipantMetadata({ attributes: said })
    socket.send(new SignalRequest({ message: { case: 'updateMetadata', value } }).toBinary())
    await until(() => has('requestResponse'))
    const { first } = await enter(ann, chat, call, more)
    return first.case === 'join' && first.value.participant?.attributes
  }
  // The battery value outlives the reconnect, but e2ee is gone because the new pass does not have
  // it.
  expect(await shownAfter({ battery: '50' })).toEqual({ battery: '50' })
  // Once the device itself said "plain", a pass with the sealed value no longer changes that. The
  // battery is left from the round before.
  expect(await shownAfter({ e2ee: 'plain' }, sealed)).toEqual({ battery: '50', e2ee: 'plain' })
  watcher.socket.close()
  await finish(ann, call, false)
})

test('a group has one call at a time, which a new one follows once nobody else is in it', async () => {
  const start = (person: Somebody) => word(person.db.from('call_sessions').insert({ conversation_id: room }))
  const running = async () => {
    const rows = ann.db.from('call_sessions').select('id, started_by').eq('conversation_id', room)
    return good(rows.eq('status', 'active'))
  }
  // Two people start at the same moment, twenty times over, since a race may not show at the first
  // try. Each round has to let one in and refuse the other.
  for (let times = 0; times < 20; times++) {
    const refused = await Promise.all([ann, bob].map(start))
    expect(refused.filter(Boolean)).toEqual(['call_runs'])
    const calls = await running()
    expect(calls).toHaveLength(1)
    // Whoever won the race ends the call, so that the next round starts with none running.
    for (const { id, started_by } of calls) await finish(started_by === ann.id ? ann : bob, id, true)
  }
  const call = await ring(room)
  const both = [await enter(ann, room, call), await enter(bob, room, call)]
  expect(await start(ann)).toBe('call_runs')
  for (const { socket } of both) socket.close()
  const seats = () => server.own(query => query('select id from app.call_seats where call_id = $1', [call]))
  await until(async () => !(await seats()).length)
  // Whoever calls now is in the empty room first.
  const late = await enter(eve, room, call)
  // Eve is alone in the old call, so it does not stand in her way. It closes behind her, as
  // "ended" because two people had talked in it, and the new one is the single call running.
  expect(await start(eve)).toBeNull()
  await until(() => late.has('leave'))
  expect([await statusOf(call), (await running()).length]).toEqual(['ended', 1])
})

test('the keys of a call are no place for anything else', async () => {
  const key_envelopes = { v: 1, to: { everybody: 'x'.repeat(200_000) } }
  // The size is refused by a check constraint of the database, which is what code 23514 means.
  const { error } = await ann.db.from('call_sessions').insert({ conversation_id: chat, key_envelopes })
  expect(error?.code).toBe('23514')
})

test('whoever loses the right to a call leaves its room at once', async () => {
  const call = await ring(room)
  const seats = { ann: await enter(ann, room, call), bob: await enter(bob, room, call) }
  // Eve belongs to the group but neither started nor entered this call, and she may not end it.
  expect(await finish(eve, call, false)).toBe('VE031')
  await server.own(query =>
    query('delete from conversation_members where conversation_id = $1 and user_id = $2', [room, bob.id]),
  )
  // The clock does not move, so Bob's leave comes from the lost membership and from no time limit.
  await server.advance(0)
  await until(() => seats.bob.has('leave'))
  expect(seats.ann.has('leave')).toBe(false)

  const direct = await ring()
  const both = [await enter(ann, chat, direct), await enter(bob, chat, direct)]
  // This one just rings. The block ends both calls, and the one that was entered becomes "ended",
  // the other "missed".
  const another = await ring()
  await ann.db.from('blocks').insert({ blocked_id: bob.id })
  await until(() => both.every(seat => seat.has('leave')))
  expect([await statusOf(direct), await statusOf(another)]).toEqual(['ended', 'missed'])
  // Ann and Bob are shared with other tests, and the calls below need this chat again.
  await ann.db.from('blocks').delete().eq('blocked_id', bob.id)

  // Everybody lost the line: there is time to come back.
  seats.ann.socket.terminate()
  const rowOf = () =>
    server.own(query => query('select empty_at from app.call_times where call_id = $1', [call]))
  // empty_at is filled when the last seat is gone, and the time to come back counts from then.
  await until(async () => (await rowOf())[0]!.empty_at)
  // 20 seconds are within that time, and 20 + 11 = 31 are beyond it.
  await server.advance(20_000)
  expect(await statusOf(call)).toBe('active')
  await server.advance(11_000)
  expect(await statusOf(call)).toBe('ended')
  expect((await history(ann, call)).title).toBe('Room')

  const left = await ring()
  const alone = await enter(ann, chat, left)
  alone.socket.terminate()
  // This query covers the seats of all calls, so a seat still held in any other one would keep it
  // waiting.
  await until(async () => !(await server.own(query => query('select id from app.call_seats'))).length)
  // Ann had been in the room alone and lost the line. Her next call does not wait for the time to
  // run out: it closes the old one, as missed because Bob never came.
  await ring()
  expect(await statusOf(left)).toBe('missed')
})

test('whoever takes a stranger’s call knows them from then on', async () => {
  // New people, since Ann, Bob and Eve have already dealt with each other.
  const [pal, shy] = await Promise.all([server.join('calling'), server.join('talking')])
  const both = await good(pal.db.rpc('open_dm', { p_other: shy.id }))
  // The chat is opened and the call rings before messages are limited to known people. The limit
  // then stops a second call, but not Shy's way into the first.
  const settings = { p_show_last_seen: null, p_send_read_receipts: null, p_who_can_message: 'known' }
  const call = await ring(both, pal)
  await enter(pal, both, call)
  await shy.db.rpc('set_privacy', settings)
  const again = () => word(pal.db.from('call_sessions').insert({ conversation_id: both }))
  expect(await again()).toBe('cannot_post')
  // Entering the room is what makes the caller known. Nothing else changes between the refusal
  // above and the success below.
  await enter(shy, both, call)
  expect(await again()).toBeNull()
})

test('in a group that staff have frozen no call rings any more', async () => {
  const call = await ring(room)
  // Freezing ends the ringing call at once, without any step of the clock.
  await server.own(query => query('insert into app.frozen values ($1)', [room]))
  expect(await statusOf(call)).toBe('missed')
  expect(await word(ann.db.from('call_sessions').insert({ conversation_id: room }))).toBe('cannot_post')
})

test('a device announces tracks with short names', async () => {
  const { socket, heard } = await enter(ann, chat, await ring())
  // The overlong name goes first. One socket keeps the order, so once "mic" is confirmed the other
  // has had its turn, and its cid "xxx" must not appear.
  for (const name of ['x'.repeat(200_000), 'microphone']) {
    const value = new AddTrackRequest({ cid: name.slice(0, 3), name })
    socket.send(new SignalRequest({ message: { case: 'addTrack', value } }).toBinary())
  }
  const published = () =>
    heard.flatMap(({ case: kind, value }) => (kind === 'trackPublished' ? value.cid : []))
  await until(() => published().length > 0)
  expect(published()).toEqual(['mic'])
  socket.terminate()
})

test('a device’s key is read by people who know its owner, and the oldest make room', async () => {
  const add = ({ db }: Somebody, letter: string) =>
    db
      .from('device_keys')
      .insert({ public_key: btoa(letter.repeat(32)) })
      .select('id')
      .single()
  const zoe = await server.join('zoey1')
  const { id } = await good(add(eve, 'a'))
  // A stranger gets an empty list rather than an error.
  const keysFor = async ({ db }: Somebody) =>
    (await good(db.from('device_keys').select('id').eq('user_id', eve.id))).map(
      (row: { id: string }) => row.id,
    )
  expect([await keysFor(ann), await keysFor(zoe)]).toEqual([[id], []])
  // Ann may read the key but not remove it, so Eve still finds it afterwards.
  await ann.db.from('device_keys').delete().eq('id', id)
  expect(await keysFor(eve)).toEqual([id])
  expect((await eve.db.from('device_keys').insert({ public_key: 'short' })).error?.code).toBe('23514')
  // Twenty more keys, b to u, make 21 with the first. They are added one after another so that
  // their age is clear, and the oldest gives way.
  for (const letter of 'bcdefghijklmnopqrstu') await good(add(eve, letter))
  const left = await keysFor(ann)
  expect([left.length, left.includes(id)]).toEqual([20, false])
})

test('a broken packet of one device ends no server', async () => {
  const { token } = await passFor(ann, chat, await ring())
  // The server runs as a process of its own, so a crash shows in exitCode and does not take the
  // tests with it. It works on the same database, where the call of this pass is.
  const { child, url } = await startAlone(server.copy)
  onTestFinished(() => void child.kill())
  const line = new RTCPeerConnection({ iceServers: [], iceAdditionalHostAddresses: ['127.0.0.1'] })
  // It also stops waiting when the child has exited, so a crash reaches the assertion below.
  const open = (label: string) => {
    const channel = line.createDataChannel(label)
    return until(() => channel.readyState === 'open' || child.exitCode !== null)
  }
  // The channel has to exist before the offer is made, or the offer would have no section for it.
  // It is awaited later, since it opens after the exchange over the socket.
  const first = open('first')
  await line.setLocalDescription(await line.createOffer())
  const socket = new WebSocket(`${url.replace('http', 'ws')}/lk/rtc?access_token=${token}`)
  socket.on('message', data => {
    const { message } = SignalResponse.fromBinary(new Uint8Array(data as Buffer))
    // The offer waits for the relay's join. Its description was set before the socket was made, so
    // it is there by now.
    if (message.case === 'join') {
      const value = new SessionDescription({ type: 'offer', sdp: line.localDescription!.sdp })
      socket.send(new SignalRequest({ message: { case: 'offer', value } }).toBinary())
    }
    if (message.case === 'answer') void line.setRemoteDescription({ type: 'answer', sdp: message.value.sdp })
  })
  await first
  // These bytes go below the data channels, through the encrypted transport where SCTP packets are
  // expected, so they reach the library's parser.
  await line.dtlsTransports[0]!.sendData(Buffer.from('This is no packet'))
  // By then the server has had it.
  await open('second')
  // A null exitCode means that the process still runs, and the health request shows that it still
  // answers.
  expect([child.exitCode, (await fetch(`${url}/sb/auth/v1/health`)).status]).toEqual([null, 200])
  await line.close()
  socket.terminate()
})
