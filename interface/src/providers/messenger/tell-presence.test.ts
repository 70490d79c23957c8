/*
 * Runs `tellPresence` on fake timers with a stubbed desktop window, and counts the calls within
 * each stretch of time.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { appActive } from '@/lib/app-active'
import type { WindowState } from '@/lib/desktop/bridge'
import { tellPresence } from './tell-presence'

let state: WindowState = 'shown'
let changed: (state: WindowState) => void = () => {}
beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('window', {
    velmoDesktop: {
      windowState: () => state,
      onWindowState: (listener: typeof changed) => {
        changed = listener
        return () => {}
      },
    },
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

function move(next: WindowState) {
  state = next
  changed(next)
}

it('tells of the person while the window isn’t in the tray, and never twice in ten seconds', () => {
  const touchPresence = vi.fn()
  const stop = tellPresence({ touchPresence })
  const after = (ms: number) => {
    touchPresence.mockClear()
    vi.advanceTimersByTime(ms)
    return touchPresence.mock.calls.length
  }
  // The stretches add up: calls come at 2500 and at 45 000 ms, not a millisecond sooner.
  expect([after(2499), after(1), after(42_499), after(1)]).toEqual([0, 1, 0, 1])

  appActive.set(false)
  appActive.set(true)
  // The return at 45 000 is due at 49 000, only 4 s after the last call, so it is dropped. The
  // next one, at 59 000, is 14 s after it.
  expect([after(4000), after(6000)]).toEqual([0, 0])
  appActive.set(false)
  appActive.set(true)
  expect(after(4000)).toBe(1)

  move('hidden')
  expect(after(100_000)).toBe(0)
  move('background')
  expect(touchPresence).toHaveBeenCalledTimes(1)
  stop()
  expect(vi.getTimerCount()).toBe(0)
})
