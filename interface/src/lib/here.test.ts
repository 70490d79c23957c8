// @vitest-environment jsdom
import { expect, it, vi } from 'vitest'
import { isHere, watchHere } from './here'

it('tells when the person leaves the window and comes back, also from an embedded page', () => {
  vi.useFakeTimers()
  const hasFocus = vi.spyOn(document, 'hasFocus').mockReturnValue(true)
  const told: boolean[] = []
  const stop = watchHere(here => told.push(here))
  const move = (type: string, focus: boolean) => {
    hasFocus.mockReturnValue(focus)
    window.dispatchEvent(new Event(type))
  }
  // This tells nothing, because the store already holds true; only real changes reach `told`.
  move('focus', true)
  move('blur', false)
  move('focus', true)
  expect(told).toEqual([false, true])

  // The focus goes into a frame: this window is blurred, but the person still here.
  document.body.appendChild(document.createElement('iframe')).focus()
  // No event follows when the person leaves from inside the frame, so the second's poll has to
  // notice it.
  move('blur', true)
  expect([isHere(), told.length]).toEqual([true, 2])
  hasFocus.mockReturnValue(false)
  vi.advanceTimersByTime(1000)
  expect(told).toEqual([false, true, false])

  stop()
  move('focus', true)
  expect(told).toHaveLength(3)
  // Stopping ends only the subscription: the last focus found the frame still active and started
  // the poll again, which is this timer.
  expect(vi.getTimerCount()).toBe(1)
})
