/*
 * Checks under a fake clock when a chat's unread count is masked as zero: lists asked for around a
 * mark, holds that overlap or hang, a change of account and a clock set back.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { passArea } from './account-scope'
import { holdRead, keepReadZero, readHeld } from './read-holds'
import type { ConversationRow } from './records/conversation'

beforeEach(() => {
  vi.useFakeTimers()
  passArea('a')
})
afterEach(() => {
  passArea(null)
  vi.useRealTimers()
})

const row = (id: string, unread: number) => ({ id, unread }) as ConversationRow
const unreadOf = (asked: number) => keepReadZero([row('x', 3), row('y', 2)], asked).list[0]!.unread

it('hides the old count in lists that were asked for before the mark was through', () => {
  const before = Date.now()
  const [first, second] = [holdRead('x'), holdRead('x')]
  vi.advanceTimersByTime(10)
  first()
  // The second call finds its hold deleted and does nothing, so the other hold still masks the
  // count.
  first()
  expect(unreadOf(Date.now())).toBe(0)
  second()
  // The release came 10 ms after `before`, so that list is masked; one asked for at the release
  // itself is not.
  expect([unreadOf(before), unreadOf(Date.now())]).toEqual([0, 3])
  expect(keepReadZero([row('x', 3), row('y', 2)], before).masked).toEqual(['x'])
})

it('gives the very list back when it has nothing to hide', () => {
  const rows = [row('y', 2)]
  holdRead('x')
  expect(keepReadZero(rows, 0).list).toBe(rows)
})

it('ends by itself when the mark hangs', () => {
  holdRead('x')
  vi.advanceTimersByTime(14_999)
  expect(readHeld('x', Date.now())).toBe(true)
  vi.advanceTimersByTime(1)
  expect(readHeld('x', Date.now())).toBe(false)
})

it('hides nothing in the same chat of another account', () => {
  const release = holdRead('x')
  passArea('b')
  expect(unreadOf(0)).toBe(3)
  // A late release must not record a time for the new account, or the count would be masked again.
  release()
  expect(unreadOf(0)).toBe(3)
})

it('shows what comes after the clock was set back', () => {
  holdRead('x')()
  vi.setSystemTime(Date.now() - 7_200_000)
  expect(unreadOf(Date.now())).toBe(3)
})
