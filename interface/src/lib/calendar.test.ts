/*
 * Checks how many weeks the month grid has, and which days open and close it.
 */
import { expect, it } from 'vitest'
import { dayKeyOf, monthGrid } from './calendar'

// Months count from 0. March 2026 has six days before it: (6 + 31) / 7 rounds up to 6 weeks.
it.each([
  ['four weeks that begin and end with it', new Date(2027, 1, 15), 4, '2027-2-1', '2027-2-28'],
  ['a month that begins on a Sunday', new Date(2026, 2, 31), 6, '2026-2-23', '2026-4-5'],
  ['a month with a change of the clock', new Date(2026, 9, 25), 5, '2026-9-28', '2026-11-1'],
])('%s', (_, date, weeks, first, last) => {
  const grid = monthGrid(date)
  const days = grid.flat().map(dayKeyOf)
  expect([grid.length, days[0], days.at(-1)]).toEqual([weeks, first, last])
  expect(new Set(days).size).toBe(7 * weeks)
})
