/*
 * Checks on fake timers that animateTo sets the target without any report from the animation, and
 * that a cancelled move never sets it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { animateTo } from './motion'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const silent = () => {}

test('a value arrives although its animation never reports its end', () => {
  const value = { set: vi.fn() }
  animateTo(value, 1, silent, 300)
  vi.advanceTimersByTime(299)
  expect(value.set).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1)
  expect(value.set).toHaveBeenCalledWith(1)
})

test('a cancelled move leaves the value alone, whoever reports later', () => {
  const value = { set: vi.fn() }
  let finished = silent
  const cancel = animateTo(
    value,
    1,
    done => {
      finished = done
    },
    300,
  )
  // Cancelling marks the move as over and stops its timer, so neither the late report nor the 1000
  // ms that follow can set the value.
  cancel()
  finished()
  vi.advanceTimersByTime(1000)
  expect(value.set).not.toHaveBeenCalled()
})
