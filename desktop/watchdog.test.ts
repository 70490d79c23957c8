import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { control } from './host/control'
import { standIn } from './host/electron'
import { followPage, openShell, standInWindow } from './test-shell'
import { createWindow, openScreen, showMainWindow } from './window'

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  control.dialogs = []
})
afterEach(() => {
  for (const window of standIn.BrowserWindow.getAllWindows()) window.destroy()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

function openWindow() {
  const shell = openShell('win32')
  createWindow(shell)
  const page = followPage(shell)
  const { webContents } = page
  const start = () => webContents.emit('did-start-navigation', { isMainFrame: true, isSameDocument: false })
  // The navigation has to follow, as with a real reload: it is what clears `pageLost` in the
  // watchdog.
  vi.spyOn(webContents, 'reload').mockImplementation(() => {
    reloads.push(Date.now())
    start()
  })
  const reloads: number[] = []
  // Returns the time of the crash, from which `reloadAfter` measures the delay.
  const crash = (reason = 'crashed') => {
    webContents.emit('render-process-gone', {}, { reason, exitCode: 5 })
    return Date.now()
  }
  // The defaults make a failure that counts: our own address, the main frame, and a code other
  // than -3, which stands for an aborted load.
  const failLoad = (address = 'app://velmo/', code = -2, mainFrame = true) => {
    webContents.emit('did-fail-load', {}, code, 'failed', address, mainFrame)
    return Date.now()
  }
  /** How long after the trouble the page was loaded again; null when it wasn't, in ten seconds. */
  const reloadAfter = (trouble: () => number) => {
    // Emptied in place, because the mock and the tests hold this same array.
    reloads.length = 0
    const at = trouble()
    vi.advanceTimersByTime(10_000)
    return reloads[0] ? reloads[0] - at : null
  }
  return { shell, window: standInWindow(shell), ...page, start, reloads, crash, failLoad, reloadAfter }
}

test.each(['crash', 'failLoad'] as const)(
  'after a %s the page returns three times in ten minutes, then when the window is shown',
  kind => {
    const { shell, reloads, reloadAfter, ...trouble } = openWindow()
    const fall = () => trouble[kind]()
    // Each fall takes ten seconds of clock, so all four lie within ten minutes. The delay is a
    // second for each reload counted so far, and the fourth fall meets the limit of three.
    expect([1, 2, 3, 4].map(() => reloadAfter(fall))).toEqual([1000, 2000, 3000, null])
    reloads.length = 0
    showMainWindow(shell)
    showMainWindow(shell)
    // The first showing loads the page and so clears `pageLost`; the second finds nothing to bring
    // back.
    expect(reloads.length).toBe(1)
    // The last counted reload was booked 20 seconds in, and the clock now stands at 640, so all
    // three have aged out and the delay starts again from one second.
    vi.advanceTimersByTime(600_000)
    expect(reloadAfter(fall)).toBe(1000)
  },
)

test('a link to a page that stays dead loads it there, once', () => {
  const { shell, reloads, crash, reloadAfter, loads } = openWindow()
  // The fourth crash is over the limit, which leaves the page dead with no reload waiting.
  for (let i = 0; i < 4; i += 1) reloadAfter(() => crash())
  reloads.length = 0
  openScreen(shell, '/u/anna')
  vi.advanceTimersByTime(60_000)
  // The link's address is loaded once, and no reload of the old page comes on top.
  expect([loads(), reloads]).toEqual([['app://velmo/u/anna'], []])
})

test('a reload that still waits is dropped once the person has the page back', () => {
  const { shell, reloads, crash } = openWindow()
  crash()
  // Halfway to the reload that is due after one second.
  vi.advanceTimersByTime(500)
  showMainWindow(shell)
  vi.advanceTimersByTime(60_000)
  // The one reload comes from showing the window. When the timer fires, `pageLost` is already
  // false and it does nothing.
  expect(reloads.length).toBe(1)
})

test('ordinary ends and failures elsewhere reload nothing; a crash ends the call', () => {
  const { shell, crash, failLoad, reloadAfter } = openWindow()
  shell.inCall = true
  // In turn: an ordinary exit, an aborted load, a failure inside a frame, a foreign address, and
  // one that merely resembles ours.
  const harmless = [
    () => crash('clean-exit'),
    () => failLoad('app://velmo/', -3),
    () => failLoad('app://velmo/', -2, false),
    () => failLoad('https://player.example/'),
    () => failLoad('app://velmox/'),
  ]
  expect(harmless.map(reloadAfter)).toEqual([null, null, null, null, null])
  expect(shell.inCall).toBe(true)
  shell.afterCall = vi.fn()
  crash()
  expect([shell.inCall, vi.mocked(shell.afterCall).mock.calls.length]).toEqual([false, 1])
})

/**
 * Never settles, like a script sent to a stuck page or a question nobody answers.
 */
const hang = () => new Promise<never>(() => {})

test('a page that hangs out of view is ended without a question within two minutes', async () => {
  const { window, webContents, crash, reloads } = openWindow()
  window.hide()
  vi.spyOn(webContents, 'executeJavaScript').mockImplementation(hang)
  vi.spyOn(webContents, 'forcefullyCrashRenderer').mockImplementation(() => void crash('killed'))
  const start = Date.now()
  await vi.advanceTimersByTimeAsync(130_000)
  // The probe starts at 60 seconds and gives up at 90, the hang is acted on at 120, and the reload
  // follows a second later.
  expect([control.dialogs.length, reloads[0]! - start]).toEqual([0, 121_000])
})

// Waiting starts the 30 seconds again, so questions come at 30, 60 and 90 seconds, all before the
// 95 that pass here.
test.each([
  { answer: 'Reload', ended: 1, questions: 1 },
  { answer: 'Wait', ended: 0, questions: 3 },
])('a page that hangs in view: the person answers $answer', async ({ answer, ended, questions }) => {
  const { window, webContents, crash } = openWindow()
  window.show()
  const end = vi.spyOn(webContents, 'forcefullyCrashRenderer').mockImplementation(() => void crash('killed'))
  control.answer = ({ buttons }) => buttons!.indexOf(answer)
  webContents.emit('unresponsive')
  await vi.advanceTimersByTimeAsync(95_000)
  expect([end.mock.calls.length, control.dialogs.length]).toEqual([ended, questions])
  // Button 1 is Wait, so neither Enter nor Escape reloads the page.
  expect(control.dialogs[0]).toMatchObject({ defaultId: 1, cancelId: 1 })
})

test('a page stays while the person has not answered the question', async () => {
  const { window, webContents } = openWindow()
  window.show()
  vi.spyOn(webContents, 'executeJavaScript').mockImplementation(hang)
  const end = vi.spyOn(webContents, 'forcefullyCrashRenderer')
  control.answer = () => {
    // The question takes the focus.
    vi.spyOn(window, 'isFocused').mockReturnValue(false)
    return hang()
  }
  webContents.emit('unresponsive')
  // The probe begun at 60 seconds finds the page hung again at 90, with the question still open. A
  // second check then would see an unfocused window and end the page without asking.
  await vi.advanceTimersByTimeAsync(300_000)
  expect([end.mock.calls.length, control.dialogs.length]).toEqual([0, 1])
})

test('a page that answers while the question is open is left alone', async () => {
  const { window, webContents } = openWindow()
  window.show()
  const end = vi.spyOn(webContents, 'forcefullyCrashRenderer')
  // The page recovers just before Reload is pressed, and the watchdog looks at `hung` again after
  // the answer.
  control.answer = () => {
    webContents.emit('responsive')
    return 0
  }
  webContents.emit('unresponsive')
  await vi.advanceTimersByTimeAsync(95_000)
  expect([end.mock.calls.length, control.dialogs.length]).toEqual([0, 1])
})

// Eleven minutes hold two rounds, at five and at ten. A focused window counts as unused once the
// person has been idle for long enough, as with 90 seconds here.
test.each([
  { name: 'nobody looks', trims: 2 },
  { name: 'the person is active', focused: true, trims: 0 },
  { name: 'the person is away from a focused window', focused: true, idleSeconds: 90, trims: 2 },
  { name: 'a call runs', inCall: true, trims: 0 },
])('memory is given back every five minutes when $name: $trims in eleven', async given => {
  const { shell, window, webContents } = openWindow()
  if (given.focused) window.show()
  shell.inCall = given.inCall ?? false
  control.idleSeconds = given.idleSeconds ?? 0
  // The page has to answer the probes, or the watchdog would take it for hung during these
  // minutes.
  vi.spyOn(webContents, 'executeJavaScript').mockResolvedValue(0)
  const send = vi.spyOn(webContents.debugger, 'sendCommand').mockResolvedValue({})
  await vi.advanceTimersByTimeAsync(11 * 60_000)
  const pressure = send.mock.calls.filter(([method]) => method === 'Memory.simulatePressureNotification')
  // The debugger must be detached again after the rounds.
  expect([pressure.length, webContents.debugger.isAttached()]).toEqual([given.trims, false])
})
