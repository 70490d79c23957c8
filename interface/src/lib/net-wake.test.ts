// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'

let wake: typeof import('./net-wake')
let heard: string[]

beforeEach(async () => {
  vi.useFakeTimers()
  // Module variables such as `started`, `backAt` and `quietSince` would otherwise carry over from
  // one test to the next.
  vi.resetModules()
  wake = await import('./net-wake')
  const mine: string[] = []
  wake.onNetworkBack(reason => mine.push(reason))
  // The modules of earlier tests still listen to the same window.
  heard = mine
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  delete window.velmoDesktop
})

/** The page stands still: its timers don't run, its clock does. */
const sleep = (ms: number) => vi.setSystemTime(Date.now() + ms)
const pass = (ms: number) => vi.advanceTimersByTime(ms)

it('hears the network, a nap and a long look elsewhere', () => {
  dispatchEvent(new Event('online'))
  // The next tick comes 32 s after the last one, so 30 s late: more than the 6 s that count as
  // sleep.
  sleep(30_000)
  pass(2000)
  expect(heard).toEqual(['online', 'nap'])
  dispatchEvent(new Event('blur'))
  pass(4000)
  dispatchEvent(new Event('focus'))
  dispatchEvent(new Event('blur'))
  // 12 s away is over the 5 s limit, which the 4 s before were not, and the nap is 16 s past,
  // beyond the 10 s quiet time.
  pass(12_000)
  dispatchEvent(new Event('focus'))
  expect(heard).toEqual(['online', 'nap', 'focus'])
})

it('takes a burst of hanging requests for one sign, and none for one before an answer', () => {
  const startedAt = Date.now()
  pass(15_000)
  wake.askNetworkReset('timeout', startedAt)
  pass(3000)
  wake.askNetworkReset('timeout', startedAt)
  wake.noteRequestOk()
  // The quiet time is over 23 s after the first sign, so only the answer noted since `startedAt`
  // holds this one back.
  pass(20_000)
  wake.askNetworkReset('timeout', startedAt)
  expect(heard).toEqual(['timeout'])
})

it('says once that requests are answered again, unless that is known', () => {
  wake.noteRequestFailed(Date.now())
  pass(10)
  wake.noteRequestOk()
  wake.noteRequestOk()
  expect(heard).toEqual(['recovered'])
  pass(10)
  wake.noteRequestFailed(Date.now())
  // Sets `backAt` in the same millisecond as the failure, and `backAt >= failed` then keeps the
  // answer from telling of it again.
  dispatchEvent(new Event('online'))
  wake.noteRequestOk()
  expect(heard).toEqual(['recovered', 'online'])
})

it('leaves new connections to the desktop shell', () => {
  const resetNetwork = vi.fn()
  window.velmoDesktop = { resetNetwork, onNetworkReset: () => () => {} }
  wake.askNetworkReset('timeout')
  wake.noteRequestFailed(Date.now())
  wake.noteRequestOk()
  expect([resetNetwork.mock.calls, heard]).toEqual([[['timeout']], []])
})
