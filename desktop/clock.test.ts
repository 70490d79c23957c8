/*
 * Checks that opening links, renewing hung connections and reloading a dead page go on working
 * after the system clock is set back. Each row runs its action, moves the clock back three hours
 * and expects the same effect again.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { control } from './host/control'
import { standIn } from './host/electron'
import { resetForPage } from './network'
import { followPage, openShell, standInWindow } from './test-shell'
import { createWindow } from './window'

const HOUR = 3_600_000

beforeEach(() => {
  // The fake timers replace `Date` too, which is what lets the test move the clock.
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => {
  for (const window of standIn.BrowserWindow.getAllWindows()) window.destroy()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test.each([
  {
    what: 'links open in the browser',
    act: ({ webContents }: Page) => {
      for (let link = 0; link < 5; link += 1)
        webContents.emit('will-navigate', { url: 'https://example.org/', preventDefault() {} })
      // `splice(0)` empties the list, so the second run counts only its own links.
      return control.opened.splice(0).length
    },
    times: 5,
  },
  {
    what: 'connections that hang are made anew',
    act: async ({ shell, sent }: Page) => {
      await resetForPage(shell, 'hung')
      return sent().length
    },
    times: 1,
  },
  {
    what: 'a page that died is loaded again',
    act: ({ webContents, loads }: Page) => {
      for (let crash = 0; crash < 3; crash += 1) {
        webContents.emit('render-process-gone', {}, { reason: 'oom', exitCode: 1 })
        // Gives a delayed reload time to happen before the next crash.
        vi.advanceTimersByTime(5000)
      }
      return loads().length
    },
    times: 3,
  },
])('once a clock that was hours ahead is set right, $what', async ({ act, times }) => {
  const page = openPage()
  expect(await act(page)).toBe(times)
  // Moves the clock without running timers. Any time noted earlier now lies in the future, where a
  // plain subtraction gives a negative age.
  vi.setSystemTime(Date.now() - 3 * HOUR)
  expect(await act(page)).toBe(times)
})

type Page = ReturnType<typeof openPage>

function openPage() {
  control.opened = []
  const shell = openShell('win32')
  createWindow(shell)
  standInWindow(shell).emit('ready-to-show')
  return { shell, ...followPage(shell) }
}
