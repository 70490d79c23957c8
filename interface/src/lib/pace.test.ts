/*
 * Checks that runs never overlap, that the first wish starts work synchronously and that the last
 * run sees the last wish.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createPace } from './pace'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

// Wishes come for 10 s. A 500 ms gap allows 20 runs and a last one, 21; runs of 1000 ms allow 10
// and one.
it.each([
  ['quick work', 10, 21],
  ['work slower than the pace', 1000, 11],
])('meets the first wish at once and the last one surely: %s', async (_, takes, mostRuns) => {
  let wishes = 0
  let seen = 0
  let runs = 0
  let together = 0
  const wish = createPace(
    async () => {
      runs += 1
      together += 1
      expect(together).toBe(1)
      seen = wishes
      await new Promise(done => setTimeout(done, takes))
      together -= 1
    },
    () => 500,
  )
  for (let at = 0; at < 10_000; at += 100) {
    wishes += 1
    wish()
    if (!at) expect(runs).toBe(1)
    await vi.advanceTimersByTimeAsync(100)
  }
  await vi.advanceTimersByTimeAsync(5000)
  expect(seen).toBe(wishes)
  expect(runs).toBeLessThanOrEqual(mostRuns)
})
