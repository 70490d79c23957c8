import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { showForCall } from './attention'
import { loadPressed } from './downloads'
import { control } from './host/control'
import { standIn } from './host/electron'
import { WebContents } from './host/web-contents'
import { followPage, openShell, standInWindow } from './test-shell'
import { createTray } from './tray'
import { mayEndPage } from './unsaved'
import { createWindow, openScreen, showMainWindow } from './window'

// Date stands still too, so the limit on opened addresses sees a thousand calls in a loop as one
// moment.
beforeEach(() => void vi.useFakeTimers())
// Windows go while the clock is still the false one, so that what closing them sets off can't run
// on real time.
afterEach(() => {
  for (const window of standIn.BrowserWindow.getAllWindows()) window.destroy()
  vi.useRealTimers()
})

/**
 * The tray has to be there before a window is closed: the close handler lets the window go when
 * shell.tray is empty. The window is made hidden, and ready-to-show is what shows it. followPage
 * comes last, so the first "shown" isn't among what a test reads.
 */
function openWindow(platform: NodeJS.Platform) {
  const shell = openShell(platform)
  createWindow(shell)
  createTray(shell)
  const window = standInWindow(shell)
  window.emit('ready-to-show')
  return { shell, window, ...followPage(shell) }
}

// `ends` names only the outcome that counts, and toMatchObject leaves the other two unchecked.
test.each([
  { platform: 'win32', name: 'hides into the tray', ends: { hidden: true }, state: 'hidden' },
  { platform: 'darwin', name: 'hides into the menu bar', ends: { hidden: true }, state: 'hidden' },
  {
    platform: 'win32',
    name: 'is minimised in a call',
    inCall: true,
    ends: { minimized: true },
    state: 'background',
  },
  { platform: 'darwin', name: 'closes when quitting', quitting: true, ends: { closed: true } },
  { platform: 'linux', name: 'closes where there is no tray', ends: { closed: true } },
] as const)('on $platform a closed window $name', ({ platform, ends, ...given }) => {
  const { shell, window, sent } = openWindow(platform)
  // The presence of the key decides, not its value: a row that says `inCall: false` would still be
  // in a call.
  shell.inCall = 'inCall' in given
  shell.quitting = 'quitting' in given
  window.close()
  const [hidden, minimized, closed] = [!window.isVisible(), window.isMinimized(), window.isDestroyed()]
  expect({ hidden, minimized, closed }).toMatchObject(ends)
  // The last message counts because hiding may report twice, by the hide event and again in
  // intoTray. In a call the window is minimised and closedToTray stays false, hence "background"
  // and not "hidden".
  if ('state' in given) expect(sent().at(-1)).toEqual(['velmo:window-state', given.state])
  if (closed) expect(shell.mainWindow).toBeNull()
})

// With a report the window hides 300 ms after it: 50 + 300 = 350, between 340 and 360. Without one
// the limit of 2000 ms hides it at once, between 1990 and 2010.
test.each([
  { name: 'is hidden a moment after the system reports it', reports: true, visibleAt: 340, hiddenAt: 360 },
  { name: 'is hidden after two seconds without a report', reports: false, visibleAt: 1990, hiddenAt: 2010 },
])('a window closed in full screen leaves it first and $name', ({ reports, visibleAt, hiddenAt }) => {
  const { window } = openWindow('darwin')
  const full = vi.spyOn(window, 'isFullScreen').mockReturnValue(true)
  window.setFullScreen = () => {
    full.mockReturnValue(false)
    if (reports) setTimeout(() => window.emit('leave-full-screen'), 50)
  }
  window.close()
  vi.advanceTimersByTime(visibleAt)
  expect(window.isVisible()).toBe(true)
  vi.advanceTimersByTime(hiddenAt - visibleAt)
  expect(window.isVisible()).toBe(false)
  // Leaving full screen later must not hide it again.
  window.show()
  // isFullScreen already says false, so the check inside hide() wouldn't stop a second hiding.
  // Only the listener being gone does, and 5000 ms outlasts both delays.
  window.emit('leave-full-screen')
  vi.advanceTimersByTime(5000)
  expect(window.isVisible()).toBe(true)
})

test('the page learns how its window stands, and again after each load', () => {
  const { window, webContents, sent } = openWindow('win32')
  const states = (act: () => void) => {
    act()
    return sent().map(([, state]) => state)
  }
  expect(states(() => window.minimize())).toEqual(['background'])
  // Nothing has changed here, yet the state is sent again, since a fresh page starts out believing
  // it is shown.
  expect(states(() => webContents.emit('dom-ready'))).toEqual(['background'])
  expect(states(() => window.restore())).toEqual(['shown'])
  // A plain hide leaves closedToTray alone, so the page hears "background"; only closing into the
  // tray makes it "hidden".
  expect(states(() => window.hide())).toEqual(['background'])
  expect(states(() => window.show())).toEqual(['shown'])
  expect(states(() => window.close()).at(-1)).toBe('hidden')
  // The show listener that clears closedToTray is registered before the one that sends the state.
  // The other way round the page would be told "hidden" here.
  expect(states(() => standIn.Tray.last!.emit('click', {}))).toEqual(['shown'])
})

test('what was written goes to the disk when the window is hidden or left, and when the computer shuts down', () => {
  const { window } = openWindow('win32')
  // Counts from zero for each act and asks only whether there was a flush, as one act may cause
  // several.
  const flushes = (act: () => void) => {
    control.flushes = 0
    act()
    return control.flushes > 0
  }
  expect([
    flushes(() => window.blur()),
    flushes(() => window.hide()),
    flushes(() => window.emit('session-end')),
  ]).toEqual([true, true, true])
})

test('a link waits for the window, replaces a load, and reaches a running page without one', () => {
  const shell = openShell('win32')
  // The spy sits on the prototype because the window doesn't exist yet: openScreen makes it.
  // createWindow takes pendingPath for its first load and clears it, so the start page isn't
  // loaded before.
  const first = vi.spyOn(WebContents.prototype, 'loadURL').mockResolvedValue()
  openScreen(shell, '/u/early')
  expect([first.mock.calls, shell.pendingPath]).toEqual([[['app://velmo/u/early']], null])
  first.mockRestore()
  const { sent, loads, loading } = followPage(shell)
  loading.mockReturnValue(true)
  openScreen(shell, '/u/anna')
  // Messages are filtered by channel because bringing the window up may send its state as well.
  expect([loads(), sent().filter(([channel]) => channel === 'velmo:open-path')]).toEqual([
    ['app://velmo/u/anna'],
    [],
  ])
  loading.mockReturnValue(false)
  openScreen(shell, '/c/news')
  // The path is sent before the window is shown, so it is the first message, and nothing is
  // loaded.
  expect([loads(), sent().at(0)]).toEqual([[], ['velmo:open-path', '/c/news']])
})

test('pages outside the interface open elsewhere or not at all', () => {
  const { webContents } = openWindow('win32')
  control.opened = []
  // True when the page may go there itself, which is when nobody prevented the navigation.
  const goes = (url: string) => {
    const event = { url, preventDefault: vi.fn() }
    webContents.emit('will-navigate', event)
    return event.preventDefault.mock.calls.length === 0
  }
  const addresses = [
    'app://velmo/settings',
    'app://velmox/',
    'https://example.org/a',
    'https://files.velmo.example/f/1',
    'httpx://example.org/',
    'file:///etc/passwd',
  ]
  expect(addresses.filter(goes)).toEqual(['app://velmo/settings'])
  expect(control.opened).toEqual(['https://example.org/a'])
})

test('a pressed number or mail address goes to the system, one that a frame opens doesn’t', () => {
  // Has to be in place before the window is made, since createWindow hands its handler over there.
  const handle = vi.spyOn(WebContents.prototype, 'setWindowOpenHandler')
  const { webContents } = openWindow('win32')
  control.opened = []
  for (const url of ['tel:+77010000000', 'mailto:ann@example.org', 'javascript:alert(1)', 'sms:1']) {
    webContents.emit('will-navigate', { url, preventDefault() {} })
    // Each address comes both ways, and the two good ones are opened once: this way in accepts web
    // addresses only.
    handle.mock.lastCall![0]({ url } as never)
  }
  expect(control.opened).toEqual(['tel:+77010000000', 'mailto:ann@example.org'])
  // The number and the mail address above have used two of the five, so three of these thousand
  // get through. Refused addresses use up none, as the kind is checked before the limit.
  for (let at = 0; at < 1000; at++) webContents.emit('will-navigate', { url: 'tel:1', preventDefault() {} })
  expect(control.opened.length).toBe(5)
})

test.each([
  { platform: 'win32', shift: true, key: 'Alt', swallowed: true },
  { platform: 'win32', shift: false, key: 'Alt', swallowed: false },
  { platform: 'win32', shift: true, key: 'a', swallowed: false },
  { platform: 'darwin', shift: true, key: 'Alt', swallowed: false },
] as const)(
  'on $platform $key with Shift ($shift) is swallowed: $swallowed',
  ({ platform, swallowed, ...input }) => {
    const { webContents } = openWindow(platform)
    const event = { preventDefault: vi.fn() }
    // The listener is registered on win32 alone, and it wants the key, Shift and a keyDown
    // together.
    webContents.emit('before-input-event', event, { type: 'keyDown', ...input })
    expect(event.preventDefault.mock.calls.length > 0).toBe(swallowed)
  },
)

// The window is 1180 by 820, so 370, 110 is its centre in a work area of 1920 by 1040. At least
// 100 by 16 of its top 32 pixels must lie on a display. At x 1900 only 20 are left, at x 1500
// there are 420. At y -300 the strip ends at -268, while at y -8 it still shows 24.
test.each([
  { name: 'on a display that is gone is centred', at: [2500, 100], ends: [370, 110] },
  { name: 'of which an edge is left is centred', at: [1900, 100], ends: [370, 110] },
  { name: 'whose title bar is out of reach is centred', at: [100, -300], ends: [370, 110] },
  { name: 'that is half on a display stays', at: [1500, 100], ends: [1500, 100] },
  { name: 'that fills the display stays', at: [-8, -8], ends: [-8, -8] },
])('a hidden window $name', ({ at: [left, top], ends }) => {
  const { shell, window } = openWindow('win32')
  window.setPosition(left!, top!)
  window.close()
  showMainWindow(shell)
  const { x, y } = window.getBounds()
  expect([x, y]).toEqual(ends)
})

test('a window in full screen, which lies under the menu bar, stays there', () => {
  const { shell, window } = openWindow('darwin')
  vi.spyOn(window, 'isFullScreen').mockReturnValue(true)
  // The strip would end at -38 + 32 = -6, out of reach, so the window would be centred if full
  // screen weren't asked about first.
  window.setPosition(0, -38)
  showMainWindow(shell)
  expect(window.getBounds()).toMatchObject({ x: 0, y: -38 })
})

test('a file is loaded once a link of the page itself and the host’s request have met, in either order', () => {
  const { shell, webContents } = openWindow('win32')
  const load = vi.spyOn(webContents, 'downloadURL').mockResolvedValue()
  const file = (name: string) => `https://files.velmo.example/f/${name}`
  const ask = (name: string) => webContents.emit('will-navigate', { url: file(name), preventDefault() {} })
  const press = (name: string) => loadPressed(shell, 'link', file(name))
  const loaded = () => load.mock.calls.splice(0).map(([address]) => address)
  // Requests that nobody pressed for load nothing, and even a thousand of them don't keep the next
  // pairs from meeting.
  for (let at = 0; at < 1000; at++) ask('unasked')
  press('a')
  ask('a')
  ask('b')
  press('b')
  expect(loaded()).toEqual([file('a'), file('b')])
  // The press on this file was used up by its first load, and the one on the next file is six
  // seconds old when the request comes.
  ask('a')
  press('late')
  vi.advanceTimersByTime(6000)
  ask('late')
  expect(loaded()).toEqual([])
})

test('a night of calls asks for attention once, until the window gets focus', () => {
  const { shell, window } = openWindow('win32')
  window.close()
  // Another program keeps the foreground.
  vi.spyOn(window, 'focus').mockImplementation(() => {})
  const flash = vi.spyOn(window, 'flashFrame')
  // With focus silenced no focus event comes between the calls, so shell.flashing holds and the
  // frame is told to flash once.
  for (let call = 0; call < 20; call += 1) {
    showForCall(shell)
    vi.advanceTimersByTime(600)
  }
  expect(flash.mock.calls).toEqual([[true]])
  window.emit('focus')
  // The one listener left is createWindow's own; a call that added another each time would leave
  // twenty behind.
  expect([flash.mock.lastCall, window.listenerCount('focus')]).toEqual([[false], 1])
})

test('the window comes up from wherever it is, and is made anew when it was closed', () => {
  const { shell, window } = openWindow('darwin')
  const front = vi.spyOn(standIn.app, 'focus')
  window.minimize()
  showMainWindow(shell, { steal: true })
  expect([window.isMinimized(), window.isFocused(), front.mock.calls.length]).toEqual([false, true, 1])
  // Unlike close(), destroy() sends no close event, so the tray can't keep the window. The closed
  // event empties shell.mainWindow.
  window.destroy()
  expect(shell.mainWindow).toBeNull()
  showMainWindow(shell)
  expect(shell.mainWindow).not.toBeNull()
})

test('a page that opens windows without end gets five in ten seconds', () => {
  const handle = vi.spyOn(WebContents.prototype, 'setWindowOpenHandler')
  openWindow('darwin')
  control.opened = []
  const open = (times: number) => {
    for (let at = 0; at < times; at++) handle.mock.lastCall![0]({ url: 'https://example.org/' } as never)
    return control.opened.length
  }
  expect(open(1000)).toBe(5)
  // An opening counts while less than 10,000 ms have passed, so at exactly that age all five are
  // forgotten. The list isn't emptied: 5 + 2 = 7.
  vi.advanceTimersByTime(10_000)
  expect(open(2)).toBe(7)
})

test('no frame can keep the window from closing: the person decides, and who stays finds everything as it was', async () => {
  const { shell, window, webContents } = openWindow('win32')
  // Preventing this event means that the page is left in spite of its objection, so true stands
  // for a quit that goes on.
  const quits = () => {
    shell.quitting = true
    const event = { preventDefault: vi.fn() }
    webContents.emit('will-prevent-unload', event)
    return event.preventDefault.mock.calls.length > 0
  }
  control.dialogs = []
  control.answer = ({ buttons }) => buttons!.indexOf('Cancel')
  window.close()
  // Staying brings the window back from the tray and sets shell.quitting to false.
  expect([quits(), window.isVisible()]).toEqual([false, true])
  window.close()
  // Had quitting stayed true, this second close would have destroyed the window instead of hiding
  // it.
  expect([window.isDestroyed(), window.isVisible()]).toEqual([false, false])
  control.answer = ({ buttons }) => buttons!.indexOf('Leave')
  expect([quits(), control.dialogs.length]).toEqual([true, 2])

  // An installer that has started can't be called off, so its question comes first, and only once.
  vi.spyOn(webContents, 'executeJavaScript').mockResolvedValue(false)
  // The yes given to mayEndPage also answers the unload that follows, so two steps cost one
  // dialog: from 2 to 3.
  expect([await mayEndPage(shell), quits(), control.dialogs.length]).toEqual([true, true, 3])
  control.answer = ({ cancelId }) => cancelId!
  // A dialog dismissed without a choice counts as no, and the earlier yes doesn't spare the person
  // a new question.
  expect([await mayEndPage(shell), control.dialogs.length]).toEqual([false, 4])
})
