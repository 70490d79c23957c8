// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { appActive } from '@/lib/app-active'
import { nameAccount, passArea } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import { readConversations, writeConversations } from '@/lib/messenger/cache/lists'
import { notReady } from '@/lib/messenger/not-ready'
import { OPEN } from '@/lib/messenger/open-chats'
import { holdRead } from '@/lib/messenger/read-holds'
import { createScriptedServer, type ScriptedServer } from '@/lib/messenger/scripted/server'
import { serverClock } from '@/lib/server-time'
import { followMessenger } from './follow'
import { createShownList, mutedInList, type ShownList } from './shown-list'

let server: ScriptedServer
let list: ShownList
let followed: ReturnType<typeof followMessenger>
let api: MessengerApi

const words = () => ({ loadFailed: 'Could not load chats', language: 'en' })

beforeEach(async () => {
  // Fake time comes first, so that the timers which the scripted server, the list and the follower
  // set are on the clock that pass moves.
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  localStorage.clear()
  server = createScriptedServer()
  // Four chats with one unread message each, written in this order, so the newest is dan. With ann
  // pinned below, the list starts as ann1 dan1 cid1 bob1 with a total of 4.
  for (const name of ['ann', 'bob', 'cid', 'dan']) {
    server.addPerson(name, name)
    server.addChat({ id: name, members: ['me', name] })
    server.write(name, name, 'First')
  }
  api = server.connect('me')
  nameAccount(api, 'me')
  await api.pinConversation('ann', true)
})
// appActive, OPEN and the account area live in modules and outlast a test. Some tests leave the
// app inactive or under another account, and the next one would start from that.
afterEach(async () => {
  followed?.close()
  appActive.set(true)
  OPEN.clear()
  passArea(null)
  vi.useRealTimers()
})

/**
 * The async form also lets promises settle between timers, so pass(0) is enough for an answer or
 * event that has no delay.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)
/**
 * A new list reads the storage as it is made, so whatever a test wants stored must be written
 * before this call.
 */
const follow = () => {
  list = createShownList()
  followed = followMessenger(list, api, words)
}
async function start() {
  follow()
  await pass(2000)
}
/**
 * Id and unread count in the order on the screen: 'ann1 bob2' is ann with one unread message above
 * bob with two.
 */
const shown = () =>
  list.items
    .get()
    .map(({ id, unread }) => `${id}${unread}`)
    .join(' ')
const asked = () => server.link.requests.filter(({ operation }) => operation === 'listConversations').length
const fail = () => {
  server.link.fateOf = () => ({ lost: 'there' })
}
const heal = () => {
  server.link.fateOf = () => ({})
}

it('takes such words away in time when the server’s time is learned only after they came', async () => {
  const previewEndsAt = new Date(Date.now() + 60_000).toISOString()
  writeConversations((await api.listConversations()).map(row => ({ ...row, previewEndsAt })))
  await pass(1000)
  // A clock one hour behind makes the list set its timer for 3659 seconds instead of 59. The words
  // can then go in time only if the list plans anew when the clock changes. The requests fail, so
  // no answer can do it instead.
  serverClock.set(() => Date.now() - 3_600_000)
  fail()
  await start()
  serverClock.set(() => Date.now())
  expect(list.rowOf('bob')?.preview).toBe('First')
  await pass(60_000)
  expect(list.rowOf('bob')?.preview).toBe('')
})

it('shows and keeps no words of a message that has deleted itself, also without a line', async () => {
  const previewEndsAt = new Date(Date.now() + 300_000).toISOString()
  const rows = (await api.listConversations()).map(row =>
    row.id === 'bob' ? { ...row, previewEndsAt } : row,
  )
  api.listConversations = async () => rows
  await start()
  const kept = () => readConversations()?.find(({ id }) => id === 'bob')?.preview
  expect([list.rowOf('bob')?.preview, kept()]).toEqual(['First', 'First'])
  // From here no answer comes, so the empty preview can only be the work of the list's own timer,
  // which has to clean the storage as well.
  api.listConversations = () => Promise.reject(new TypeError('Failed to fetch'))
  await pass(301_000)
  expect([list.rowOf('bob')?.preview, kept()]).toEqual(['', ''])

  followed.close()
  // Puts the ended words back into the storage, as a page closed before the end would have left
  // them. The next list must drop them while it reads, and write the storage again.
  writeConversations(rows)
  await pass(1000)
  expect(kept()).toBe('First')
  await start()
  expect([list.rowOf('bob')?.preview, kept()]).toEqual(['', ''])
})

describe('a new message', () => {
  it('lifts its chat at once, before any request, and a later refresh confirms it', async () => {
    await start()
    const before = asked()
    server.write('bob', 'bob', 'Hello')
    await pass(0)
    expect([shown(), list.total.get(), asked()]).toEqual(['ann1 bob2 dan1 cid1', 5, before])
    expect(list.items.get()[1]).toMatchObject({ preview: 'Hello', previewMine: false })
    // The confirming refresh comes 4000 × (1 + random) ms after the move, so 8000 ms covers the
    // longest delay and holds just one request.
    await pass(8000)
    expect([shown(), asked()]).toEqual(['ann1 bob2 dan1 cid1', before + 1])
  })

  it('leaves a pinned chat in its place, and the count of an open chat or of one’s own message', async () => {
    await start()
    // An open chat keeps its count when a message arrives: cid still moves up but stays at 1. The
    // message sent to bob is one's own, so bob rises above cid and stays at 1 too.
    OPEN.set('cid', 1)
    server.write('ann', 'ann', 'Hello')
    server.write('cid', 'cid', 'Hello')
    await api.sendMessage('bob', 'Hello')
    await pass(0)
    expect(shown()).toBe('ann2 bob1 cid1 dan1')
  })

  it('counts once when it comes twice, or when the list has it already', async () => {
    await start()
    // The same event comes three times. The copy at 0 moves the chat, and those at 500 and 1500
    // meet rows which the refresh at 200 has brought, so bob must stay at 2.
    server.link.arrivalsOf = () => [0, 500, 1500]
    server.write('bob', 'bob', 'Hello')
    await pass(200)
    void followed.refresh()
    await pass(3000)
    expect(shown()).toBe('ann1 bob2 dan1 cid1')
  })
})

it('asks at most once a second, however much changes', async () => {
  await start()
  const before = asked()
  for (let i = 0; i < 200; i++) {
    server.addChat({ id: `new${i}`, members: ['me', 'ann', 'bob'] })
    server.write(`new${i}`, 'ann', 'Hello')
    await pass(50)
  }
  // The loop lasts 200 × 50 ms = 10 seconds. Starts that are at least one second apart fit into it
  // 11 times at most, counting both ends. The two seconds after it let the last owed refresh bring
  // all 4 + 200 chats.
  expect(asked() - before).toBeLessThanOrEqual(11)
  await pass(2000)
  expect(list.items.get()).toHaveLength(204)
})

it('tells whoever asked for a refresh only after one that began later', async () => {
  // Each answer takes 300 ms. The refresh that follow starts runs from 0 to 300 and began before
  // the question, so it doesn't count. The second runs from 300 to 600: at 500 it is out and
  // nobody is told, at 700 it is done.
  server.link.fateOf = () => ({ back: 300 })
  follow()
  const done = vi.fn()
  void followed.refresh().then(done)
  await pass(500)
  expect([asked(), done.mock.calls.length]).toEqual([2, 0])
  await pass(200)
  expect([asked(), done.mock.calls.length]).toEqual([2, 1])
})

it('tells whoever asked before the messenger was there only once it has answered', async () => {
  list = createShownList()
  // Returns what the list shows at the moment of the call, which proves that the rows are in place
  // before the one who waits is told.
  const told = vi.fn(() => shown())
  const nobody = { ...notReady, placeholder: true } as MessengerApi
  // close hands back told although a refresh was already out for it, and the next follower takes
  // it over. Without that, whoever asked during the start would wait for ever.
  const waiting = followMessenger(list, nobody, words, [told]).close()
  await pass(100)
  expect(told).not.toHaveBeenCalled()
  followed = followMessenger(list, api, words, waiting)
  await pass(2000)
  expect(told).toHaveReturnedWith('ann1 dan1 cid1 bob1')
})

it('judges what changes during a refresh by the rows that it brings', async () => {
  await start()
  const before = asked()
  const whileAsking = async (fate: { there?: number; back?: number }) => {
    server.link.fateOf = () => fate
    void followed.refresh()
    await pass(100)
    server.write('bob', 'bob', 'Hello')
    await pass(3000)
  }
  // Delayed on the way there, the request reaches the server after the message. The rows already
  // have it, the check finds nothing new, and one request is enough.
  await whileAsking({ there: 500 })
  expect([shown(), asked() - before]).toEqual(['ann1 bob2 dan1 cid1', 1])
  // Delayed on the way back, the answer was made before the message. The check finds it missing
  // from the rows and a second refresh follows, which makes 1 + 2 = 3 requests.
  await whileAsking({ back: 500 })
  expect([shown(), asked() - before]).toEqual(['ann1 bob3 dan1 cid1', 3])
})

it('goes on without an answer that hangs, and never puts it over a newer one', async () => {
  // The first answer needs 11.5 seconds, longer than the 10 after which a refresh stops holding up
  // the next. The second request starts at 10 seconds and brings bob2. The first answer then
  // arrives with the lower number and is dropped, or bob would fall back to 1.
  const delays = [11_500, 0]
  server.link.fateOf = () => ({ back: delays.shift() })
  follow()
  await pass(1)
  server.write('bob', 'bob', 'Hello')
  expect(list.status.get().loading).toBe(true)
  await pass(10_100)
  expect(shown()).toBe('ann1 bob2 dan1 cid1')
  await pass(3000)
  expect([shown(), asked()]).toEqual(['ann1 bob2 dan1 cid1', 2])
  expect(list.status.get()).toEqual({ loading: false, error: null, connecting: false, updating: false })
})

it('keeps every row that has not changed the same object, and tells nobody when none has', async () => {
  await start()
  const told = { items: vi.fn(), total: vi.fn(), status: vi.fn() }
  list.items.subscribe(told.items)
  list.total.subscribe(told.total)
  list.status.subscribe(told.status)
  // Fake time stands still unless pass moves it, so awaiting the refresh alone could hang.
  await Promise.all([followed.refresh(), pass(0)])
  expect(told.items).not.toHaveBeenCalled()

  const before = list.items.get()
  await api.setMuted('cid', true)
  await Promise.all([followed.refresh(), pass(0)])
  // The order is ann, dan, cid, bob, so only the third row may be a new object. Total and status
  // stay the same, and their subscribers must hear nothing.
  expect(list.items.get().map((row, i) => row === before[i])).toEqual([true, true, false, true])
  expect([told.items, told.total, told.status].map(({ mock }) => mock.calls.length)).toEqual([1, 0, 0])
  expect([mutedInList('cid'), mutedInList('ann'), mutedInList('nobody')]).toEqual([true, false, undefined])
})

describe('a bad connection', () => {
  it('over a list says that it connects after two seconds, and never more', async () => {
    await start()
    fail()
    void followed.refresh()
    await pass(1900)
    expect(list.status.get().connecting).toBe(false)
    await pass(200)
    expect(list.status.get()).toMatchObject({ connecting: true, error: null, loading: false })
    // However long the connection is bad, a network error gets no text while there are rows to
    // show.
    await pass(60_000)
    expect(list.status.get()).toMatchObject({ connecting: true, error: null })
    expect(shown()).toBe('ann1 dan1 cid1 bob1')
    heal()
    // The line counts as bad until a request succeeds, so the wait must be long enough for one of
    // the spaced retries.
    await pass(36_000)
    expect(list.status.get().connecting).toBe(false)
  })

  it('without a list says so after eight seconds, and heals when the network is back', async () => {
    fail()
    follow()
    await pass(7900)
    expect(list.status.get()).toMatchObject({ loading: true, error: null })
    await pass(200)
    expect(list.status.get()).toMatchObject({ loading: false, error: expect.stringContaining('fetch') })
    heal()
    // The event asks for a refresh without waiting for the next retry, which is why one second is
    // enough.
    window.dispatchEvent(new Event('online'))
    await pass(1000)
    expect(list.status.get()).toEqual({ loading: false, error: null, connecting: false, updating: false })
    expect(list.items.get()).toHaveLength(4)
  })

  it('is no news while nobody looks', async () => {
    await start()
    fail()
    // While the app is inactive a failure doesn't count for the link watch, so even ten times the
    // usual two seconds change nothing.
    appActive.set(false)
    void followed.refresh()
    await pass(20_000)
    expect(list.status.get().connecting).toBe(false)
  })
})

it('shows another failure over the list, in the words of the app', async () => {
  await start()
  api.listConversations = async () => {
    // This is no network error, so it is shown although there are rows. Its own text isn't meant
    // for people and gives way to the fallback from words.
    throw Object.assign(new Error('permission denied for table chats'), { code: '42501' })
  }
  void followed.refresh()
  await pass(9000)
  expect(list.status.get().error).toBe('Could not load chats')
})

it('refreshes after a long absence only, and says so when that takes long', async () => {
  await start()
  const before = asked()
  const leaveFor = async (ms: number) => {
    appActive.set(false)
    await pass(ms)
    appActive.set(true)
    await pass(0)
  }
  await leaveFor(10_000)
  expect(asked()).toBe(before)
  // The answer takes 4 seconds and the notice appears 2.5 seconds after the return: none at 2
  // seconds, shown at 3, gone again at 4.5.
  server.link.fateOf = () => ({ back: 4000 })
  await leaveFor(30_000)
  expect(asked()).toBe(before + 1)
  await pass(2000)
  expect(list.status.get().updating).toBe(false)
  await pass(1000)
  expect(list.status.get().updating).toBe(true)
  await pass(1500)
  expect(list.status.get().updating).toBe(false)
})

it('keeps a chat read whose mark was still on its way, then counts anew', async () => {
  await start()
  list.markRead('bob')
  // Stands for a read mark that hasn't reached the server, which still counts 1 for bob. The
  // refresh must not put that 1 back over the 0 on the screen.
  const release = holdRead('bob')
  await Promise.all([followed.refresh(), pass(0)])
  expect(shown()).toBe('ann1 dan1 cid1 bob0')
  await api.markRead('bob')
  release()
  server.write('bob', 'bob', 'One more')
  await pass(6000)
  expect(shown()).toBe('ann1 bob1 dan1 cid1')
})

it('stores the list for the next start, and nothing of an account that was left', async () => {
  await start()
  expect(readConversations()).toHaveLength(4)
  const ask = followed.refresh()
  server.write('bob', 'bob', 'Secret')
  // Holds the answer with the new message back until the account has changed and the storage is
  // empty. It must then be thrown away, not stored under the other account.
  server.link.freeze()
  await pass(0)
  passArea('other')
  localStorage.clear()
  server.link.thaw()
  await Promise.all([ask, pass(5000)])
  expect([...Object.values(localStorage)].join()).not.toContain('Secret')

  const next = createScriptedServer().connect('other')
  nameAccount(next, 'other')
  followed.close()
  // The list object stays the same and still holds the rows of the first account. They have to be
  // gone at once, before the new messenger answers.
  followed = followMessenger(list, next, words)
  expect([shown(), list.status.get().loading]).toEqual(['', true])
})
