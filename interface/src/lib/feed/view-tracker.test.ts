/*
 * Drives the tracker with a clock moved by hand, to check both its limits to the millisecond: when
 * a post is reported again and when it stops counting as in view.
 */
import { expect, it, vi } from 'vitest'
import { createViewTracker } from './view-tracker'

const MINUTE = 60_000
const DAY = 24 * 60 * MINUTE

function start() {
  const send = vi.fn()
  const clock = { at: 1_000_000 }
  return { send, clock, tracker: createViewTracker(send, () => clock.at) }
}

it('tells of a post once a day, and of each post once', () => {
  const { send, clock, tracker } = start()
  tracker.mark(['a', 'b', 'a'])
  // One millisecond short of a day nothing is sent; at the full day "b" is due again.
  clock.at += DAY - 1
  tracker.mark(['a', 'b'])
  expect(send.mock.calls).toEqual([[['a', 'b']]])
  clock.at += 1
  tracker.mark(['b', 'c'])
  expect(send).toHaveBeenLastCalledWith(['b', 'c'])
  tracker.reset()
  tracker.mark(['c'])
  expect(send).toHaveBeenLastCalledWith(['c'])
})

it('knows the posts in view: the last 60 of two minutes, or those that the list names', () => {
  const { send, clock, tracker } = start()
  tracker.mark(['old'])
  clock.at += 1000
  const many = Array.from({ length: 70 }, (_, n) => `p${n}`)
  tracker.mark(many)
  // Exactly two minutes still count, so "p10" to "p69" remain, while "old" is a second too old.
  clock.at += 2 * MINUTE
  expect(tracker.visibleIds()).toEqual(many.slice(10))
  clock.at += 1
  expect(tracker.visibleIds()).toEqual([])
  tracker.setVisible(['x', 'p1'])
  tracker.setVisible([])
  expect([tracker.visibleIds(), send.mock.calls.at(-1)]).toEqual([[], [['x']]])
})
