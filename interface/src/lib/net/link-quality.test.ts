/*
 * Checks when noted answers and timeouts make the line slow, and when they lapse.
 */
import { beforeEach, expect, it, vi } from 'vitest'

beforeEach(() => vi.resetModules())

// The upper middle of the sorted times decides: 950 in the third row, over 900. Two answers are
// too few.
it.each([
  [[100, 1000, 1200], true],
  [[950, 100], false],
  [[100, 200, 950, 1000], true],
  [[5000, 5000, 5000, 100, 100, 100, 100, 100, 100, 100], false],
])('answers after %j ms make the line slow: %s', async (timings, slow) => {
  const quality = await import('./link-quality')
  timings.forEach(quality.noteResponse)
  expect(quality.slowLink()).toBe(slow)
  expect(quality.slowLink(Date.now() + 121_000)).toBe(false)
})

it('is slow for a minute after a request hung', async () => {
  const quality = await import('./link-quality')
  quality.noteTimeout()
  expect([quality.slowLink(), quality.slowLink(Date.now() + 60_001)]).toEqual([true, false])
})
