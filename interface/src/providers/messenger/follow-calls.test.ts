/*
 * Runs `followCalls` for Bob against a test server and checks which call `incomingCall` holds
 * while rows of `call_sessions` are inserted and updated. `call` and `change` write those rows,
 * and `rings` waits until the wanted id shows. Each test leaves its follower in `stop`, so that
 * the hook can end it before the next test. Where a rule depends on time, a test fakes only some
 * of the clocks, because `followCalls` measures with `Date`, `performance` and the server's time
 * at once.
 */
import { afterEach, expect, it, vi } from 'vitest'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import { serverClock } from '@/lib/server-time'
import { good, until } from '../../../../server/testing'
import { followCalls } from './follow-calls'
import { endRing, incomingCall, missCall } from './incoming-call'
import { twoPeople } from './remote/core/testing'

const here = twoPeople()
let stop = () => {}
afterEach(async () => {
  stop()
  vi.useRealTimers()
  // Or it would ring in the next test.
  await here.server.own(query => query("update call_sessions set status = 'ended'"))
})

const call = async (person = here.ann) =>
  (await good(person.db.from('call_sessions').insert({ conversation_id: here.chat }).select('id').single()))
    .id as string
/**
 * `set` goes into the statement as it stands, and only the id is a parameter, so pass nothing but
 * literals.
 */
const change = async (id: string, set: string) => {
  await here.server.own(query => query(`update call_sessions set ${set} where id = $1`, [id]))
  await here.server.advance(0)
}
/**
 * With undefined it waits for silence, since a null `incomingCall()` has no id.
 */
const rings = (id: string | undefined) => until(() => incomingCall()?.id === id)

it('rings for a call that began before or after one came, until it ends or is answered elsewhere', async () => {
  const { bob, chat } = here
  // Nobody listens yet, so no INSERT is heard: the call is found by asking `activeCall`.
  const early = await call()
  stop = followCalls(bob, bob.api)
  await rings(early)
  expect(incomingCall()).toMatchObject({
    conversationId: chat,
    title: 'Ann Lee',
    initials: 'AL',
    group: false,
  })
  await change(early, "status = 'ended'")
  await rings(undefined)

  // `begun` skips a call that the person started, so this one must not ring for Bob.
  await call(bob)
  const late = await call()
  await rings(late)
  // The status stays active: the answer alone must silence it, as Bob is in no call of this chat
  // here.
  await change(late, "answered_device = 'phone'")
  await rings(undefined)
})

it('a call that another one has covered rings again once that one is over', async () => {
  const { server, ann, bob } = here
  const eve = await server.join('evelyn')
  const other = await eve.api.openDm(bob.id)
  stop = followCalls(bob, bob.api)
  await until(() => bob.db.getChannels().some(({ state }) => state === 'joined'))
  const first = await call(ann)
  await rings(first)
  const second = await eve.api.startCall(other, false)
  await rings(second!)
  // With the covering call gone, `limitRing` finds nothing ringing and `covers` set, so it asks
  // the server, which still has the first one.
  await eve.api.finishCall(second, 0, true)
  await rings(first)

  // I refuse the third one, which the server learns later.
  const third = await eve.api.startCall(other, false)
  endRing(third!)
  expect((await bob.api.activeCall())?.id).toBe(first)
  await ann.api.finishCall(first, 0, true)
  await rings(undefined)
})

it('gives up after 45 seconds and says that the call was missed', async () => {
  const { bob } = here
  const finishCall = vi.fn(async () => {})
  stop = followCalls(bob, { ...bob.api, finishCall })
  await until(() => bob.db.getChannels().some(({ state }) => state === 'joined'))
  // `performance` stays real, so only the jump of `Date` counts towards the limit, and the check
  // due every 10 seconds by `performance` does not come in between.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  const id = await call()
  await expect.poll(() => incomingCall()?.id).toBe(id)
  // 44,000 ms leave up to a second of the 45,000; the next 1001 make 45,001 and pass the limit.
  vi.advanceTimersByTime(44_000)
  expect(finishCall).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1001)
  expect(finishCall).toHaveBeenCalledWith(id, 0, true)
  expect(incomingCall()).toBeNull()
})

it.each([
  ['group', 0],
  ['dm', 1],
])(
  'a call that rang while nobody could say who calls ends for all only in a chat of two: %s',
  async (kind, times) => {
    const { bob } = here
    const finishCall = vi.fn(async () => {})
    const getConversation = vi.fn(async () => ({ kind }) as ConversationView)
    // The first question, asked by `offer`, fails, so the call rings without a known kind. Later
    // questions get the kind from the table.
    getConversation.mockRejectedValueOnce(new Error('offline'))
    const api = { ...bob.api, finishCall, getConversation }
    stop = followCalls(bob, api)
    await rings(await call())
    await missCall(api, incomingCall()!)
    expect(finishCall).toHaveBeenCalledTimes(times)
  },
)

it('falls silent after a break in the line or a sleep in which the caller gave up', async () => {
  const { bob, server } = here
  const finishCall = vi.fn(async () => {})
  // `activeCall` finds nothing here, so the ring can end only by what `checkRing` reads from the
  // row or by the time limit.
  stop = followCalls(bob, { ...bob.api, finishCall, activeCall: async () => null })
  await until(() => bob.db.getChannels().some(({ state }) => state === 'joined'))
  const given = await call()
  await rings(given)
  // Keeps the line from coming back, so the UPDATE below goes unheard until `unheard()` lets it
  // join again.
  const unheard = server.fail({ on: 'GET /sb/realtime' })
  server.cutSockets()
  await change(given, "status = 'missed'")
  expect(incomingCall()?.id).toBe(given)
  unheard()
  await until(() => incomingCall() === null)

  await until(() => bob.db.getChannels().some(({ state }) => state === 'joined'))
  const slept = await call()
  await rings(slept)
  const now = Date.now()
  const woken = performance.now()
  // The server has not said the time since.
  serverClock.set(() => now + performance.now() - woken)
  // Ten hours pass by this device's clock while `performance` and the server's time barely move.
  // `limitRing` takes the larger of the two spans, so the ring is over at its next look.
  const clock = vi.spyOn(Date, 'now').mockImplementation(() => now + 36_000_000)
  await expect.poll(incomingCall).toBeNull()
  clock.mockRestore()
  serverClock.set(() => Date.now())
})

it('a call that comes right after a sleep rings on when the server’s time is learned', async () => {
  const { bob } = here
  const finishCall = vi.fn(async () => {})
  // The server's time starts an hour behind. Once corrected, the call seems 3,600,000 ms old, far
  // over 45,000, but `limitRing` measured its age once, at the first look, and keeps that.
  serverClock.set(() => Date.now() - 3_600_000)
  stop = followCalls(bob, { ...bob.api, finishCall, activeCall: async () => null })
  await until(() => bob.db.getChannels().some(({ state }) => state === 'joined'))
  const id = await call()
  await rings(id)
  serverClock.set(() => Date.now())
  // Longer than the 1000 ms between looks, so at least one comes after the correction.
  await new Promise(done => setTimeout(done, 1500))
  expect([incomingCall()?.id, finishCall.mock.calls]).toEqual([id, []])
})

it('a group’s call falls silent for somebody who is removed while it rings', async () => {
  const { ann, bob } = here
  await bob.api.setGroupInvites('everyone')
  const { id: group } = await ann.api.createGroup('Crew', [bob.id])
  stop = followCalls(bob, bob.api)
  await until(() => bob.db.getChannels().some(({ state }) => state === 'joined'))
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
  const id = await ann.api.startCall(group, false)
  await expect.poll(() => incomingCall()?.id).toBe(id)
  await ann.api.removeMember(group, bob.id)
  vi.advanceTimersByTime(5000)
  expect(incomingCall()?.id).toBe(id)
  // 11,000 ms in all: past the 10,000 after which the row is read again, yet well short of the
  // 45,000 that end a ring. Bob gets no row and no error, which counts as over.
  vi.advanceTimersByTime(6000)
  await expect.poll(incomingCall).toBeNull()
})
