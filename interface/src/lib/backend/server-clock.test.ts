// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'

const HOUR = 3_600_000
/** The server's time; this device's clock is an hour ahead. */
const START = Date.UTC(2026, 4, 12, 10)

let time: typeof import('../server-time')
let clock: typeof import('./server-clock')
let began: number
let line: 'well' | 'broken' | 'hides'

const elapsed = () => performance.now() - began
/**
 * Moves `Date` and leaves `performance.now()` as it is, so `turned()` changes by `ms`.
 */
const turn = (ms: number) => vi.setSystemTime(Date.now() + ms)
/** In whole seconds. */
const wrongBy = () => Math.round((time.serverNow() - START - elapsed()) / 1000) + 0

const answer = (says = START + elapsed()) =>
  new Response('', line === 'hides' ? {} : { headers: { date: new Date(says).toUTCString() } })

/**
 * The default `says` is fixed before `ms` pass: the server's time at sending.
 */
async function ask({ ms = 50, says = START + elapsed(), meanwhile = () => {} } = {}) {
  const take = clock.timeAnswer()
  await vi.advanceTimersByTimeAsync(ms)
  meanwhile()
  take(answer(says))
}

async function start() {
  // The known time lives in module variables, so a new start has only what localStorage kept.
  vi.resetModules()
  time = await import('../server-time')
  clock = await import('./server-clock')
  clock.followServerClock(async () => {
    if (line === 'broken') throw new TypeError('Failed to fetch')
    return answer()
  })
}

beforeEach(async () => {
  localStorage.clear()
  vi.useFakeTimers({ now: START + HOUR })
  began = performance.now()
  line = 'well'
  await start()
})
afterEach(() => vi.useRealTimers())

it('learns the time from quick answers only, and knows it at the next start', async () => {
  await ask({ ms: 4000 })
  // Dropped, since the clock jumped between sending and taking. It is turned back before the next
  // look could notice.
  await ask({ says: START, meanwhile: () => turn(HOUR) })
  turn(-HOUR)
  expect(wrongBy()).toBe(3600)
  await ask()
  expect(wrongBy()).toBe(0)
  // Within the second that an answer tells, nothing changes.
  const changes = vi.fn()
  time.serverClock.subscribe(changes)
  // Each answer allows a range of 1330 ms: the second, 100 of slack at both ends and 130 on the
  // way. An estimate inside it stays.
  for (let i = 0; i < 50; i++) await ask({ ms: 130 })
  expect(changes.mock.calls.length).toBeLessThan(5)
  await start()
  expect(wrongBy()).toBe(0)
})

it('learns nothing from a page that a gateway gives in the server’s place', async () => {
  await ask()
  const take = clock.timeAnswer()
  // Taken at once with the clock untouched, so only the content type keeps these two hours out.
  const date = new Date(START + 2 * HOUR).toUTCString()
  take(new Response('<h1>Bad gateway</h1>', { status: 502, headers: { date, 'content-type': 'text/html' } }))
  expect(wrongBy()).toBe(0)
})

it('stays right when the device’s clock is turned, and takes a jump without a line for sleep', async () => {
  await ask()
  for (const ms of [HOUR, -2 * HOUR]) {
    turn(ms)
    expect(wrongBy()).toBe(0)
    await vi.advanceTimersByTimeAsync(3000)
    expect(wrongBy()).toBe(0)
  }
  line = 'broken'
  // The failed request leaves `known` alone, and the hour forwards is added to it.
  turn(HOUR)
  await vi.advanceTimersByTimeAsync(3000)
  expect(wrongBy()).toBe(3600)
  line = 'well'
  await ask()
  expect(wrongBy()).toBe(0)
  line = 'broken'
  turn(HOUR)
  await vi.advanceTimersByTimeAsync(3000)
  expect(wrongBy()).toBe(3600)
  // So it didn't sleep.
  turn(-2 * HOUR)
  // Counted from the last answer the clock is now 1 - 2 = -1 hour off, and without an answer a
  // step back adds nothing.
  await vi.advanceTimersByTimeAsync(3000)
  expect(wrongBy()).toBe(0)
  // Then nothing is known but the device's clock.
  line = 'hides'
  // Since the last answer that makes 1 - 2 + 0.5 = -0.5 hours, which counts in full when an answer
  // has no date.
  turn(HOUR / 2)
  await vi.advanceTimersByTimeAsync(3000)
  expect(wrongBy()).toBe(-1800)
})
