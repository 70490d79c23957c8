// @vitest-environment jsdom
// @vitest-environment-options { "url": "https://velmo.invalid/" }
import { expect, it, vi } from 'vitest'
import { askWhileSeen } from './app-active'
import type { WindowState } from './desktop/bridge'

it('asks nothing for a window in the tray, and at once when it comes out', () => {
  vi.useFakeTimers()
  let state: WindowState = 'hidden'
  let tell = (_: WindowState) => {}
  const onWindowState = (callback: typeof tell) => {
    tell = callback
    return () => {}
  }
  vi.stubGlobal('velmoDesktop', { windowState: () => state, onWindowState })
  const ask = vi.fn()
  const stop = askWhileSeen(ask)
  // Sixty of the minute's ticks pass, and the hidden window stops each of them.
  vi.advanceTimersByTime(3_600_000)
  expect(ask).not.toHaveBeenCalled()
  // Set before the callback runs, because the state is read anew there.
  state = 'shown'
  tell(state)
  // Comes at the same moment as the window's own signal, so the 5 seconds of spacing swallow it
  // and one question remains.
  dispatchEvent(new Event('focus'))
  expect(ask).toHaveBeenCalledTimes(1)
  vi.advanceTimersByTime(60_000)
  expect(ask).toHaveBeenCalledTimes(2)
  stop()
  vi.useRealTimers()
})
