// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { notReady } from '@/lib/messenger/not-ready'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import { pause } from '@/lib/timers'
import { activeCallConversation } from '@/providers/messenger/held-calls'
import { activeCall } from '@/providers/messenger/shown-call'
import { createCall } from './call'
import type { CallWish } from './call-now'
import type { Line } from './line'
import { runningCall } from './running'

const credentials = { serverUrl: 'ws://media', token: 't', hq: true, simulcast: false }
const here = { count: 1, audio: 'live', video: false, connected: true } as const
/**
 * Connected and empty: the room can tell that nobody is there, so setRemote goes on to findNobody.
 */
const nobody = { count: 0, audio: 'none', video: false, connected: true } as const
/**
 * Also counts nobody, but only because the line is broken, so it proves nothing about the others.
 */
const cutOff = { ...nobody, connected: false }

// The talk counter reads performance.now, so that clock has to move along with the faked timers.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * The async variant lets promises settle between timers, so pass(0) is enough to run whatever
 * waits only for mocked answers.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)

/** A call on a line that does as it's told. */
async function begin(wish: Partial<CallWish> = {}, { kind = 'dm', running = null as string | null } = {}) {
  const finishCall = vi.fn(async () => {})
  // A call started here is 'mine', one from elsewhere 'theirs'. Null stands for a refusal.
  const startCall = vi.fn(async (): Promise<string | null> => 'mine')
  const getConversation = vi.fn(async () => ({ id: 'chat', kind, title: 'Bob' }) as ConversationView)
  // Hides the imported runningCall within this function. This one is the server's answer to which
  // call runs in the chat.
  const runningCall = vi.fn(async () => running)
  const answerCall = vi.fn(async () => true)
  const enter = vi.fn(async (): Promise<unknown> => ({ credentials, secret: null }))
  let tell = (_status: string) => {}
  const line = {
    seal: async () => null,
    unseal: async () => null,
    enter,
    // Keeps only the latest listener, so a status reaches the call that is watched now, not one it
    // has left.
    watch: (_id: string, hear: typeof tell) => {
      tell = hear
      return () => {}
    },
    beginJournal() {},
    endJournal() {},
  } as unknown as Line
  // The mocks come after notReady, or its methods would replace them.
  const api = {
    ...notReady,
    getConversation,
    runningCall,
    startCall,
    finishCall,
    answerCall,
  }
  const call = createCall(
    { conversationId: 'chat', video: false, joining: false, callId: null, agreed: true, ...wish },
    { api, line, screen: 'screen', fallbackTitle: 'Call' },
  )
  const start = async () => {
    call.open()
    await pass(0)
  }
  const asked = { answerCall, getConversation, runningCall, startCall, finishCall, enter }
  // Wrapped, because watch assigns tell anew; handing out the variable itself would give the empty
  // function from the beginning.
  return { ...asked, call, start, tell: (status: string) => tell(status) }
}

type Begun = Awaited<ReturnType<typeof begin>>
/**
 * An outcome hides a failure, and a failure hides the state: a call that has failed for want of a
 * network reads 'network', not 'failed'.
 */
const shows = ({ call }: Begun) => {
  const { state, failure, outcome } = call.now.get()
  return outcome ?? failure ?? state
}

// Each row holds a name, what happens, the text then shown, and the arguments of finishCall: id,
// seconds spoken, missed. Null means that the arguments aren't checked; that others are told
// exactly once is checked for each row after closing.
it.each<[string, (on: Begun) => unknown, string, unknown[] | null]>([
  ['nobody answers', () => pass(45_000), 'noAnswer', ['mine', 0, true]],
  ['the other one declines', on => on.tell('declined'), 'declined', null],
  ['the server gives up', on => on.tell('missed'), 'noAnswer', null],
  [
    'the other one is lost for good',
    async ({ call }) => {
      call.setRemote(here)
      // The counter's first tick only sets its starting point, so 5000 ms of talk count as 4
      // seconds. With those spoken, the call isn't missed although the room is empty at the end.
      await pass(5000)
      call.setRemote(nobody)
      await pass(20_000)
    },
    'ended',
    ['mine', 4, false],
  ],
  [
    'the other one closes the page',
    async ({ call }) => {
      call.setRemote(here)
      // They leave before a second is counted, so the room is empty with 0 seconds and the call
      // counts as missed. A peer known to have left is waited for less long than one who is merely
      // gone.
      call.setRemote({ ...nobody, left: true })
      await pass(8000)
    },
    'ended',
    ['mine', 0, true],
  ],
  ['this page closes while it rings', () => dispatchEvent(new Event('pagehide')), 'ended', ['mine', 0, true]],
  [
    'this page is loaded anew while they talk',
    ({ call }) => {
      call.setRemote(here)
      // With callId= in the address, a talk of two outlives the page's going. The address is put
      // back afterwards, or the next rows would find it there.
      history.replaceState(null, '', '?callId=mine')
      dispatchEvent(new Event('pagehide'))
      history.replaceState(null, '', '?')
    },
    'live',
    null,
  ],
  [
    'this page is loaded anew while they talk and I read elsewhere',
    ({ call }) => {
      call.setRemote(here)
      // Here the address has no callId, so the call ends. It isn't missed despite its 0 seconds,
      // because the other one is still in the room.
      dispatchEvent(new Event('pagehide'))
    },
    'ended',
    ['mine', 0, false],
  ],
  [
    'the other one comes back in time',
    async ({ call }) => {
      call.setRemote(here)
      call.setRemote(nobody)
      // Just short of the 20 seconds after which the row about a lost peer ends. The 30 seconds
      // that follow show that the return has stopped that countdown and not only put it off.
      await pass(19_000)
      call.setRemote(here)
      await pass(30_000)
    },
    'live',
    null,
  ],
])('when %s, both its text and its end are right', async (_, happens, text, finished) => {
  const on = await begin()
  await on.start()
  await happens(on)
  expect(shows(on)).toBe(text)
  if (finished) expect(on.finishCall.mock.calls).toEqual([finished])
  // Closed twice on purpose: the second time must not tell the others again.
  on.call.close()
  on.call.close()
  await pass(0)
  expect(on.finishCall).toHaveBeenCalledOnce()
  // Nothing may outlast a call, or the next one would find the page still busy.
  expect([activeCallConversation(), activeCall(), runningCall()]).toEqual([null, null, null])
})

it('tells a refusal from a line that failed, and from a call that is over', async () => {
  const refused = await begin()
  // An answer of null is a refusal and reads 'declined', while a rejected promise is a broken line
  // and reads 'network'.
  refused.startCall.mockResolvedValue(null)
  await refused.start()
  const offline = await begin()
  offline.startCall.mockRejectedValue(new Error('offline'))
  await offline.start()
  const late = await begin({ joining: true, callId: 'theirs' })
  late.enter.mockResolvedValue('ended')
  await late.start()
  expect([refused, offline, late].map(shows)).toEqual(['declined', 'network', 'ended'])
  for (const { call } of [refused, offline, late]) call.close()
  // Another device of mine may still take it.
  expect(late.finishCall).not.toHaveBeenCalled()
})

it('is out of the way of other calls while its last text still shows', async () => {
  const on = await begin({ joining: true, callId: 'theirs' })
  await on.start()
  expect(activeCallConversation()).toBe('chat')
  // The same status reads 'noAnswer' to a caller, but 'ended' to whoever was joining.
  on.tell('missed')
  // No time has passed since the end, so the screen is still open; the page must be free already.
  expect([shows(on), activeCallConversation(), runningCall()]).toEqual(['ended', null, null])
  on.call.close()
})

it('leaves the call to another device of mine that has taken it first', async () => {
  const on = await begin({ joining: true, callId: 'theirs' })
  on.answerCall.mockResolvedValue(false)
  await on.start()
  // The room is never entered: this device has to win the answer before it goes in.
  expect([shows(on), on.enter.mock.calls]).toEqual(['ended', []])
  on.call.close()
  expect(on.finishCall).not.toHaveBeenCalled()
})

it('a call that is hung up before it has an id ends as soon as it has one', async () => {
  const on = await begin()
  let answer = (_id: string) => {}
  // Stays open until answer is called, so the person hangs up while the call has no id yet.
  on.startCall.mockReturnValue(
    new Promise(resolve => {
      answer = resolve
    }),
  )
  await on.start()
  on.call.hangUp()
  expect(on.finishCall).not.toHaveBeenCalled()
  answer('late')
  await pass(0)
  // The second is for whoever has answered meanwhile.
  expect(on.finishCall.mock.calls).toEqual([
    ['late', 0, true],
    ['late', 0, false],
  ])
  // The id came too late to go in with: the call was over by then.
  expect(on.enter).not.toHaveBeenCalled()
  on.call.close()
})

it.each([
  ['dm', true],
  ['group', false],
])(
  'a call that is taken and hung up before its chat was read ends only in a chat of two: %s',
  async (kind, ends) => {
    const on = await begin({ joining: true, callId: 'theirs' })
    let answer = (_: ConversationView) => {}
    on.getConversation.mockReturnValue(
      new Promise(resolve => {
        answer = resolve
      }),
    )
    await on.start()
    on.call.hangUp()
    on.call.close()
    // The chat is read only after the screen has gone. Its kind is still kept then, and telling
    // the others waits for it, because only a chat of two may be ended for everybody.
    answer({ id: 'chat', kind } as ConversationView)
    await pass(0)
    expect(on.finishCall.mock.calls.length > 0).toBe(ends)
  },
)

// The second column holds what the server says when the device asks, on hanging up, whether the
// call is its own; empty means it was let in at once. The third holds the missed flag of each
// finishCall. Only a device that was let in sends the second one, with false.
it.each([
  ['while another one takes it: leaves it alone', [false], []],
  ['before it was let in: ends it unless somebody talks', [true], [true]],
  ['once it was let in: ends it also when it has just met the caller', [], [true, false]],
])('a device that takes a call and hangs up %s', async (_, later, finished) => {
  const on = await begin({ joining: true, callId: 'theirs' })
  for (const isMine of later)
    on.answerCall.mockReturnValueOnce(pause(60_000).then(() => true)).mockResolvedValueOnce(isMine)
  await on.start()
  on.call.hangUp()
  on.call.close()
  await pass(0)
  expect(on.finishCall.mock.calls).toEqual(finished.map(missed => ['theirs', 0, missed]))
})

it('a caller who is declined before the room opens reads so, and the screen closes by itself', async () => {
  const on = await begin()
  on.enter.mockResolvedValue('ended')
  await on.start()
  expect(on.call.now.get().outcome).toBe('ended')
  on.call.close()
})

it('joins the call that runs in a group, and leaves it to the others', async () => {
  const on = await begin({}, { kind: 'group', running: 'theirs' })
  await on.start()
  expect([on.startCall.mock.calls, on.call.id.get()]).toEqual([[], 'theirs'])
  on.call.setRemote(here)
  // With somebody in the room, a group's call isn't ended by its status alone.
  on.tell('ended')
  expect(shows(on)).toBe('live')
  on.call.hangUp()
  on.call.close()
  // Somebody else is still there, so hanging up leaves the group's call running.
  expect(on.finishCall).not.toHaveBeenCalled()
})

it('gives way to the call with which the other side has rung at the same time', async () => {
  const on = await begin()
  await on.start()
  expect(on.call.isRinging()).toBe(true)
  on.call.joinInstead('theirs')
  await pass(0)
  // My own call is finished as not missed, since the talk goes on under the other id.
  expect(on.finishCall.mock.calls).toEqual([['mine', 0, false]])
  expect([shows(on), on.call.id.get(), on.call.isRinging()]).toEqual(['live', 'theirs', false])
  on.call.close()
})

it('a group that two call at once has one call', async () => {
  const on = await begin({}, { kind: 'group' })
  on.startCall.mockResolvedValue(null)
  // At first no call seems to run, so this side tries to start one and is refused; asking again
  // then finds the one that was quicker.
  on.runningCall.mockResolvedValueOnce(null).mockResolvedValue('theirs')
  await on.start()
  expect([shows(on), on.call.id.get(), on.call.isRinging()]).toEqual(['live', 'theirs', false])
  // Who has called first isn't in the room yet, and the call still rings.
  on.call.setRemote(nobody)
  await pass(0)
  // An empty room makes it try to start a call once more. That is refused too, so it stays in the
  // room it has entered once.
  expect([on.startCall.mock.calls.length, on.enter.mock.calls.length, on.call.id.get()]).toEqual([
    2,
    1,
    'theirs',
  ])
  on.call.setRemote(here)
  on.call.close()
  expect(on.finishCall).not.toHaveBeenCalled()
})

it.each([
  ['is empty', (on: Begun) => on.call.setRemote(nobody)],
  [
    'is just being left',
    async ({ call }: Begun) => {
      call.setRemote(here)
      // Shorter than the 3 seconds after which a peer counts as met, so this one was just leaving
      // and the group is called anew.
      await pass(1000)
      call.setRemote(nobody)
    },
  ],
  [
    'ends meanwhile',
    ({ runningCall, tell }: Begun) => {
      runningCall.mockResolvedValue(null as never)
      tell('ended')
    },
  ],
])('a group is called anew when the call that runs there %s', async (_, happens) => {
  const on = await begin({}, { kind: 'group', running: 'theirs' })
  await on.start()
  expect(on.startCall).not.toHaveBeenCalled()
  await happens(on)
  // The new call has ended the old one.
  on.call.lose()
  await pass(0)
  on.tell('active')
  // Longer than the 2 seconds after which a lost room ends the call. Still being live shows that
  // losing the old room doesn't take the new call with it.
  await pass(5000)
  expect([shows(on), on.call.id.get(), on.call.isRinging()]).toEqual(['live', 'mine', true])
  on.call.hangUp()
  on.call.close()
  await pass(0)
  // Told once only: the second message, for somebody who has just answered, is sent in a chat of
  // two alone.
  expect(on.finishCall.mock.calls).toEqual([['mine', 0, true]])
})

// The wait in an empty room depends on the kind of chat, and so does the end: a chat of two is
// finished for both, a group's call is left to the others.
it.each([
  ['dm', 45_000, 1],
  ['group', 20_000, 0],
])('whoever takes a call and finds nobody reads that it has ended: %s', async (kind, ms, finished) => {
  const on = await begin({ joining: true, callId: 'theirs' }, { kind })
  await on.start()
  on.call.setRemote(nobody)
  await pass(ms)
  expect(shows(on)).toBe('ended')
  on.call.close()
  await pass(0)
  expect(on.finishCall).toHaveBeenCalledTimes(finished)
})

it('a group’s call that everybody else has left ends by itself once it is forgotten', async () => {
  const on = await begin({}, { kind: 'group' })
  await on.start()
  on.call.setRemote(here)
  on.call.setRemote(nobody)
  // Five minutes alone aren't enough, ten are. Being the last one there, it then finishes the
  // group's call by itself.
  await pass(300_000)
  expect(shows(on)).toBe('live')
  await pass(300_000)
  expect([shows(on), on.finishCall.mock.calls]).toEqual(['ended', [['mine', 0, true]]])
})

// A group's call ends for everybody only if nobody else can be in it. A broken line after somebody
// was seen leaves that open, so the call goes on; if nobody was ever seen, it ends.
it.each([
  ['a group, whose line is broken', 'group', [here, cutOff], false],
  ['a group, alone', 'group', [here, nobody], true],
  ['a group that nobody has answered yet, whose line is broken', 'group', [cutOff], true],
  ['a chat that can’t be read, with somebody', 'unknown', [here], false],
])('whoever has called and hangs up in %s', async (_, kind, seen, ends) => {
  const on = await begin({}, { kind })
  // Set before the start, because opening the call reads the chat at once. The kind then stays
  // unknown, and such a call isn't ended for the other side.
  if (kind === 'unknown') on.getConversation.mockRejectedValue(new Error('offline'))
  await on.start()
  for (const remote of seen) on.call.setRemote(remote)
  on.call.hangUp()
  on.call.close()
  await pass(0)
  expect(on.finishCall.mock.calls.length > 0).toBe(ends)
})
