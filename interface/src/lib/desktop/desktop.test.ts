/*
 * Opens the desktop helpers at made-up addresses, with or without a bridge, and checks what they
 * answer and send. `open` stubs `window` and `navigator`, then imports the module. The module
 * registry is reset before each test, since the last unread count sent and a waiting rise live in
 * the module and would leak into the next case.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

beforeEach(() => {
  vi.useFakeTimers()
  vi.resetModules()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const open = async (address: string, velmoDesktop?: object, userAgent = 'Windows NT 10.0') => {
  const { protocol, host } = new URL(address)
  // `URL` gives an `app:` address the origin "null", so the origin is put together from its parts.
  vi.stubGlobal('window', { location: { protocol, origin: `${protocol}//${host}` }, velmoDesktop })
  vi.stubGlobal('navigator', { userAgent })
  return import('./desktop')
}

test.each([
  ['https://app.velmo.example/', 'Macintosh; Intel Mac OS X', false, 0],
  ['https://velmo.invalid.example/', 'Macintosh', false, 0],
  ['https://velmo.invalid/u/abc', 'Windows NT 10.0', true, 0],
  ['app://velmo/', 'Macintosh; Intel Mac OS X', true, 36],
])('%s seen as %s: desktop %s, title strip %i', async (address, userAgent, desktop, inset) => {
  const helpers = await open(address, undefined, userAgent)
  expect([helpers.isDesktopApp(), helpers.titleBarInset()]).toEqual([desktop, inset])
})

test.each([undefined, {}])('without a bridge or its members every helper is neutral (%s)', async bridge => {
  const helpers = await open('app://velmo/', bridge)
  helpers.setDesktopUnread(3)
  helpers.setDesktopInCall(true)
  helpers.showDesktopWindow()
  helpers.watchDesktopWindow(() => {})()
  expect([helpers.desktopWindowState(), helpers.protectDesktopWindow(true)]).toEqual(['shown', false])
})

// Steps are 500 ms apart, and a rise waits 2000 ms from the first one: after 3, the 5 starts the
// wait at 500 ms, 7 joins it, and 7 alone goes out at 2500 ms. NaN and -3 both count as 0, which
// is sent once.
test.each([
  { name: 'a burst moves the badge once', steps: [3, 5, 7], soon: [3], late: [3, 7] },
  { name: 'a rise undone in time is never seen', steps: [5, 9, 5], soon: [5], late: [5] },
  { name: 'a fall shows at once', steps: [5, 9, 2], soon: [5, 2], late: [5, 2] },
  { name: 'the first count goes out even when it is 0', steps: [0], soon: [0], late: [0] },
  { name: 'odd numbers', steps: [4.7, Number.NaN, -3], soon: [4, 0], late: [4, 0] },
])('unread badge: $name', async ({ steps, soon, late }) => {
  const sent: number[] = []
  const { setDesktopUnread } = await open('app://velmo/', { setUnread: (count: number) => sent.push(count) })
  for (const count of steps) {
    setDesktopUnread(count)
    vi.advanceTimersByTime(500)
  }
  expect(sent).toEqual(soon)
  vi.advanceTimersByTime(2000)
  expect(sent).toEqual(late)
})
