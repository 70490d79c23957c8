/*
 * Checks the permission that a call screen needs to open, and the register of held calls that it
 * consults. Both live in module state, so a test releases what it holds, and fake timers move
 * Date.now along with the clock.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { allowCall, takeCallIntent } from './call-intent'
import { activeCallConversation, holdActiveCall, onHangUpRequest, subscribeActiveCall } from './held-calls'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('lets one call screen open, for a minute', () => {
  allowCall('a', 'call-1')
  // Asking for 'b' uses up the permission for 'a' as well.
  expect([takeCallIntent('b'), takeCallIntent('a')]).toEqual([null, null])
  allowCall('a')
  expect([takeCallIntent('a'), takeCallIntent('a')]).toEqual([{ callId: null }, null])
  allowCall('a')
  vi.advanceTimersByTime(61_000)
  expect(takeCallIntent('a')).toBeNull()
})

it('ends another call of the same chat first', () => {
  const asked: (string | null)[] = []
  const undo = onHangUpRequest(id => asked.push(id) > 0)
  const release = holdActiveCall('a', { current: 'Call-1' })
  allowCall('a', 'call-1')
  allowCall('b', 'call-2')
  // None of these three hangs up: the same id in other letter case, another chat, no id at all.
  allowCall('a')
  expect(asked).toEqual([])
  allowCall('a', 'call-2')
  expect(asked).toEqual(['Call-1'])
  undo()
  release()
})

it('counts the oldest held call as the active one', () => {
  const heard = vi.fn()
  const stop = subscribeActiveCall(heard)
  const [first, second] = [holdActiveCall('a', { current: null }), holdActiveCall('b', { current: null })]
  expect(activeCallConversation()).toBe('a')
  first()
  first()
  // Two holds and one release make 3; releasing again tells nobody.
  expect([activeCallConversation(), heard.mock.calls.length]).toEqual(['b', 3])
  second()
  expect(activeCallConversation()).toBeNull()
  stop()
})
