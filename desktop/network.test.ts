import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { control } from './host/control'
import { standIn } from './host/electron'
import { resetForPage, watchNetwork } from './network'
import { followPage, openShell } from './test-shell'
import { createWindow } from './window'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  for (const window of standIn.BrowserWindow.getAllWindows()) window.destroy()
  vi.useRealTimers()
})

test('connections are closed when the network changed, at most every five seconds and never in a call', async () => {
  const shell = openShell('win32')
  createWindow(shell)
  const { sent } = followPage(shell)
  watchNetwork(shell)
  const { webRequest } = standIn.session.defaultSession
  const fail = (error: string, url = 'https://velmo.example/sb/x') =>
    webRequest.find('error', url)?.({ url, error })
  /** The reasons told to the page, and how often connections were closed. */
  const after = async (act: () => void, pause = 6000) => {
    // The pause runs before the act: 6000 ms clears the five-second limit, 4000 ms stays within
    // it. The later advance by zero lets pending promises finish.
    await vi.advanceTimersByTimeAsync(pause)
    const resets = control.resets
    act()
    await vi.advanceTimersByTimeAsync(0)
    return [sent().map(([, reason]) => reason), control.resets - resets]
  }
  expect(await after(() => standIn.powerMonitor.emit('resume'))).toEqual([['resume'], 1])
  // Too soon after the last reset, so neither the page nor the connections hear of it.
  expect(await after(() => standIn.powerMonitor.emit('resume'), 4000)).toEqual([[], 0])
  for (const error of ['net::ERR_ABORTED', 'net::ERR_INTERNET_DISCONNECTED', 'net::ERR_TIMED_OUT'])
    expect(await after(() => fail(error))).toEqual([[], 0])
  // The same error from another host doesn't count, as the next line shows with the app's own.
  expect(await after(() => fail('net::ERR_HTTP2_PING_FAILED', 'https://other.example/'))).toEqual([[], 0])
  expect(await after(() => fail('net::ERR_HTTP2_PING_FAILED'))).toEqual([['ERR_HTTP2_PING_FAILED'], 1])
  expect(await after(() => resetForPage(shell, ''))).toEqual([['page'], 1])
  // A reason from the page is cut to 40 characters, and an empty one becomes 'page'.
  expect(await after(() => resetForPage(shell, 'x'.repeat(60)))).toEqual([['x'.repeat(40)], 1])
  // In a call the page still learns the reason, but the connections stay open.
  shell.inCall = true
  expect(await after(() => standIn.powerMonitor.emit('resume'))).toEqual([['resume'], 0])
  shell.inCall = false

  // Being offline must last long enough to be noticed before the return can be reported as
  // 'online'.
  control.online = false
  await vi.advanceTimersByTimeAsync(6000)
  control.online = true
  await vi.advanceTimersByTimeAsync(3000)
  expect(sent().at(-1)).toEqual(['velmo:network-reset', 'online'])
})
