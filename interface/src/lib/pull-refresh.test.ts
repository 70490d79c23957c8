/*
 * Runs the pull controller on fake timers and measures when it hides the spinner. `shown` starts
 * one pull, optionally with a finger on the list, and lets 30 seconds go by, well past the
 * 12-second limit. The last test drives a controller directly, to see that a second pull is turned
 * away and that disposal silences the first.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { pause } from '@/lib/timers'
import { createPull } from './pull-refresh'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** How long the spinner shows. */
async function shown(work: () => unknown, drag?: { liftedAfter: number }) {
  // Stays NaN if the spinner is never hidden, which matches none of the expected times.
  let hiddenAt = Number.NaN
  const from = Date.now()
  const pull = createPull(on => {
    if (!on) hiddenAt = Date.now() - from
  })
  if (drag) {
    pull.dragStart()
    void pause(drag.liftedAfter).then(pull.dragEnd)
  }
  pull.pull(work)
  await vi.advanceTimersByTimeAsync(30_000)
  return hiddenAt
}

it.each([
  ['a fast refresh', () => pause(100), 450],
  ['a slow one', () => pause(2000), 2000],
  ['one that hangs', () => new Promise(() => {}), 12_000],
  [
    'one that fails at once',
    () => {
      throw new Error('offline')
    },
    450,
  ],
])('spins for %s', async (_, work, ms) => {
  expect(await shown(work)).toBe(ms)
})

it('spins on while the finger stays down, though not for ever', async () => {
  const work = () => pause(1000)
  expect(await shown(work, { liftedAfter: 2500 })).toBe(2500)
  // The work is done at 1000 ms and the finger holds the spinner for 3000 ms more at most, hence
  // 4000.
  expect(await shown(work, { liftedAfter: 20_000 })).toBe(4000)
})

it('runs one refresh at a time, and none after its list is gone', async () => {
  const tell = vi.fn()
  const second = vi.fn()
  const pull = createPull(tell)
  expect([pull.pull(() => pause(1000)), pull.pull(second)]).toEqual([true, false])
  pull.dispose()
  await vi.advanceTimersByTimeAsync(30_000)
  // Disposal stops the timers and forgets the pull, so `false` is never told, even when the work
  // settles later.
  expect([second.mock.calls.length, tell.mock.calls]).toEqual([0, [[true]]])
  expect(pull.pull(second)).toBe(true)
})
