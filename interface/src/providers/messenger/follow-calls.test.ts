import { afterAll, afterEach, beforeAll, expect, it, vi } from 'vitest'
import { good, until } from '../../../../server/testing'
import { followCalls } from './follow-calls'
import { incomingCall } from './incoming-call'
import { type RemotePerson, type RemoteServer, startRemote } from './remote/core/testing'

let server: RemoteServer
let ann: RemotePerson
let bob: RemotePerson
let chat: string
let stop = () => {}
beforeAll(async () => {
  server = await startRemote()
  ;[ann, bob] = await Promise.all([server.join('annie', 'Ann Lee'), server.join('bobby')])
  chat = await ann.api.openDm(bob.id)
})
afterEach(() => {
  stop()
  vi.useRealTimers()
})
afterAll(() => server.close())

const call = async (person = ann) =>
  (await good(person.db.from('call_sessions').insert({ conversation_id: chat }).select('id').single()))
    .id as string
const change = async (id: string, set: string) => {
  await server.own(query => query(`update call_sessions set ${set} where id = $1`, [id]))
  await server.advance(0)
}
const rings = (id: string | undefined) => until(() => incomingCall()?.id === id)

it('rings for a call that began before or after one came, until it ends or is answered elsewhere', async () => {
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

  await call(bob)
  const late = await call()
  await rings(late)
  await change(late, "answered_device = 'phone'")
  await rings(undefined)
})

it('gives up after 45 seconds and says that the call was missed', async () => {
  const finishCall = vi.fn(async () => {})
  stop = followCalls(bob, { ...bob.api, finishCall })
  await until(() => bob.db.getChannels().some(({ state }) => state === 'joined'))
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  const id = await call()
  await vi.waitFor(() => expect(incomingCall()?.id).toBe(id))
  vi.advanceTimersByTime(44_000)
  expect(finishCall).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1001)
  expect(finishCall).toHaveBeenCalledWith(id, 0, true)
  expect(incomingCall()).toBeNull()
})
