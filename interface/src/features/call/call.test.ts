// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { notReady } from '@/lib/messenger/not-ready'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import { activeCallConversation } from '@/providers/messenger/held-calls'
import { activeCall } from '@/providers/messenger/shown-call'
import { type CallWish, createCall } from './call'
import type { Line } from './line'
import { runningCall } from './running'

const credentials = { serverUrl: 'ws://media', token: 't', hq: true, simulcast: false }
const here = { count: 1, audio: 'live', video: false } as const
const nobody = { count: 0, audio: 'none', video: false } as const

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)

/** A call on a line that does as it's told. */
async function begin(wish: Partial<CallWish> = {}, { kind = 'dm', running = null as string | null } = {}) {
  const finishCall = vi.fn(async () => {})
  const startCall = vi.fn(async (): Promise<string | null> => 'mine')
  const enter = vi.fn(async (): Promise<unknown> => ({ credentials, secret: null }))
  let tell = (_status: string) => {}
  const line = {
    seal: async () => null,
    unseal: async () => null,
    enter,
    watch: (_id: string, hear: typeof tell) => {
      tell = hear
      return () => {}
    },
    beginJournal() {},
    endJournal() {},
  } as unknown as Line
  const api = {
    ...notReady,
    getConversation: async () => ({ id: 'chat', kind, title: 'Bob' }) as ConversationView,
    runningCall: async () => running,
    startCall,
    finishCall,
  }
  const call = createCall(
    { conversationId: 'chat', video: false, joining: false, callId: null, agreed: true, ...wish },
    { api, line, screen: 'screen', fallbackTitle: 'Call' },
  )
  const start = async () => {
    call.open()
    await pass(0)
  }
  return { call, finishCall, startCall, enter, start, tell: (status: string) => tell(status) }
}

type Begun = Awaited<ReturnType<typeof begin>>
const shows = ({ call }: Begun) => {
  const { state, failure, outcome } = call.now.get()
  return outcome ?? failure ?? state
}

it.each<[string, (on: Begun) => unknown, string, unknown[] | null]>([
  ['nobody answers', () => pass(45_000), 'noAnswer', ['mine', 0, true]],
  ['the other one declines', on => on.tell('declined'), 'declined', null],
  ['the server gives up', on => on.tell('missed'), 'noAnswer', null],
  [
    'the other one is lost for good',
    async ({ call }) => {
      call.setRemote(here)
      await pass(5000)
      call.setRemote(nobody)
      await pass(20_000)
    },
    'ended',
    ['mine', 4, false],
  ],
  [
    'the other one comes back in time',
    async ({ call }) => {
      call.setRemote(here)
      call.setRemote(nobody)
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
  on.call.close()
  on.call.close()
  await pass(0)
  expect(on.finishCall).toHaveBeenCalledOnce()
  expect([activeCallConversation(), activeCall(), runningCall()]).toEqual([null, null, null])
})

it('tells a refusal from a line that failed, and from a call that is over', async () => {
  const refused = await begin()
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
  on.tell('missed')
  expect([shows(on), activeCallConversation(), runningCall()]).toEqual(['ended', null, null])
  on.call.close()
})

it('a call that is hung up before it has an id ends as soon as it has one', async () => {
  const on = await begin()
  let answer = (_id: string) => {}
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
  expect(on.finishCall.mock.calls).toEqual([['late', 0, true]])
  expect(on.enter).not.toHaveBeenCalled()
  on.call.close()
})

it('joins the call that runs in a group, and leaves it to the others', async () => {
  const on = await begin({}, { kind: 'group', running: 'theirs' })
  await on.start()
  expect([on.startCall.mock.calls, on.call.id.get()]).toEqual([[], 'theirs'])
  on.call.setRemote(here)
  on.tell('ended')
  expect(shows(on)).toBe('live')
  on.call.hangUp()
  on.call.close()
  expect(on.finishCall).not.toHaveBeenCalled()
})

it('gives way to the call with which the other side has rung at the same time', async () => {
  const on = await begin()
  await on.start()
  expect(on.call.isRinging()).toBe(true)
  on.call.joinInstead('theirs')
  await pass(0)
  expect(on.finishCall.mock.calls).toEqual([['mine', 0, false]])
  expect([shows(on), on.call.id.get(), on.call.isRinging()]).toEqual(['live', 'theirs', false])
  on.call.close()
})
