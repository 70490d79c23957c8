/*
 * Checks on a fake clock that holds are counted and that they run out.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { holdSeek, releaseSeek, seekHeld } from './seek-hold'

afterEach(() => vi.useRealTimers())

it('lasts until every hold is released, or for five seconds after the last', () => {
  vi.useFakeTimers()
  // Releasing with nothing held leaves the count at 0, not -1, so the two holds below still need
  // two releases.
  releaseSeek()
  holdSeek()
  holdSeek()
  releaseSeek()
  expect(seekHeld()).toBe(true)
  releaseSeek()
  expect(seekHeld()).toBe(false)
  holdSeek()
  vi.advanceTimersByTime(5001)
  expect(seekHeld()).toBe(false)
})
