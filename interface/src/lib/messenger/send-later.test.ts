/*
 * Checks the moments offered for sending later, with an eye on the nights when the clocks change.
 * Inputs and expectations are mostly local clock times, so the whole run is pinned to one time
 * zone.
 */
import { afterAll, expect, it, vi } from 'vitest'
import { canBePicked, firstMoment, nextDays, onDay, quickMoments, summaryRefreshDelay } from './send-later'

// Without a fixed zone the expected clock times would depend on the machine.
vi.stubEnv('TZ', 'Europe/Berlin')
afterAll(() => vi.unstubAllEnvs())

/** Local times as a person reads them. */
const at = (text: string) => new Date(text).getTime()
/**
 * Cuts 'Mar 10 2026 12:00' out of the date's text; null passes through for a moment that is not
 * offered.
 */
const read = (moment: number | null) => moment && new Date(moment).toString().slice(4, 21)

// Columns: now, in an hour, tonight, tomorrow morning, first moment. At 18:56 seven o'clock is
// only four minutes off, so tonight is null; at 18:54 it is six and still offered.
it.each([
  ['2026-03-10T10:58', 'Mar 10 2026 12:00', 'Mar 10 2026 19:00', 'Mar 11 2026 09:00', 'Mar 10 2026 11:10'],
  ['2026-03-10T10:50', 'Mar 10 2026 11:50', 'Mar 10 2026 19:00', 'Mar 11 2026 09:00', 'Mar 10 2026 11:00'],
  ['2026-03-10T18:56', 'Mar 10 2026 20:00', null, 'Mar 11 2026 09:00', 'Mar 10 2026 19:10'],
  ['2026-03-10T18:54', 'Mar 10 2026 19:55', 'Mar 10 2026 19:00', 'Mar 11 2026 09:00', 'Mar 10 2026 19:05'],
  // The night in which the clocks go forward at two, and the one in which they go back at three.
  ['2026-03-28T23:30', 'Mar 29 2026 00:30', null, 'Mar 29 2026 09:00', 'Mar 28 2026 23:40'],
  ['2026-10-24T23:30', 'Oct 25 2026 00:30', null, 'Oct 25 2026 09:00', 'Oct 24 2026 23:40'],
])('offers at %s', (now, inHour, tonight, tomorrow, first) => {
  const quick = quickMoments(at(now))
  expect([quick.inHour, quick.tonight, quick.tomorrowMorning, firstMoment(at(now))].map(read)).toEqual([
    inHour,
    tonight,
    tomorrow,
    first,
  ])
})

it('goes on in the hour that the clock shows twice', () => {
  // This is 02:21:30 after the clocks went back. Ten minutes more make 01:31:30Z, rounded up to
  // 01:35Z and not moved to the first 02:35.
  const secondTime = Date.parse('2026-10-25T01:21:30Z')
  expect(firstMoment(secondTime)).toBe(Date.parse('2026-10-25T01:35:00Z'))
})

it('keeps the time of the clock on another day, also over a change to summer time', () => {
  const days = nextDays(at('2026-03-26T12:00'))
  expect(days.map(read).join()).toMatch(/^Mar 26 2026 00:00.*Mar 30 2026 00:00.*Apr 01 2026 00:00$/)
  // The clocks change on March 29, between the two days; the hour stays 08:35 and the 20 seconds
  // are dropped.
  expect(read(onDay(at('2026-03-26T08:35:20'), days[4]!))).toBe('Mar 30 2026 08:35')
})

it('opens at the wished moment only while that lies ahead, and takes none within a minute', () => {
  const now = at('2026-03-10T10:00')
  expect(read(firstMoment(now, '2026-03-12T08:00:00Z'))).toBe('Mar 12 2026 09:00')
  expect(read(firstMoment(now, '2026-03-09T08:00:00Z'))).toBe('Mar 10 2026 10:10')
  expect([canBePicked(now + 59_999, now), canBePicked(now + 60_000, now)]).toEqual([false, true])
})

// The margin is 70 s, so 600 gives 670. -61 would give 9 and is raised to 15; two days are capped
// at six hours.
it.each([
  [null, null],
  ['soon', null],
  [600, 670],
  [-61, 15],
  [2 * 86_400, 6 * 3600],
])('reads the summary again for one due in %s s', (due, seconds) => {
  const next = typeof due === 'number' ? new Date(due * 1000).toISOString() : due
  expect(summaryRefreshDelay(next, 0)).toBe(seconds && seconds * 1000)
})
