/*
 * Drives `waitForLock` with a fake lock manager that the test grants by hand.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { waitForLock } from './in-turn'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('whoever waits for a lock goes on in time, though the browser misses the signal, and keeps none that comes late', async () => {
  let grant = (): unknown => undefined
  const request = (_name: string, _options: object, run: () => unknown) => {
    // The promise never settles, as if the abort were missed, so only the timer can give up.
    grant = run
    return new Promise(() => {})
  }
  vi.stubGlobal('navigator', { locks: { request } })
  const heard: string[] = []
  const wait = () =>
    waitForLock(
      'area',
      1000,
      async () => heard.push('held'),
      () => heard.push('gave up'),
    )
  wait()
  vi.advanceTimersByTime(1000)
  // A late grant gets undefined instead of the work's promise, so the lock would be let go at
  // once.
  expect(grant()).toBeUndefined()
  wait()
  void grant()
  vi.advanceTimersByTime(1000)
  expect(heard).toEqual(['gave up', 'held'])
})
