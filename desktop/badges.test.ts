import { afterEach, expect, test, vi } from 'vitest'
import { showUnread, takeUnread, trayImage } from './badges'
import { control } from './host/control'
import { standIn } from './host/electron'
import { openShell, standInWindow } from './test-shell'
import { createTray } from './tray'
import { createWindow } from './window'

afterEach(() => {
  for (const window of standIn.BrowserWindow.getAllWindows()) window.destroy()
})

const nameOf = (image: unknown) => (image as { path: string } | null)?.path.split('/').at(-1) ?? null

function openBadges(platform: NodeJS.Platform) {
  const shell = openShell(platform)
  createWindow(shell)
  createTray(shell)
  return { shell, window: standInWindow(shell), tray: standIn.Tray.last! }
}

test.each([
  { count: 5, toolTip: 'Velmo — 5 unread', image: 'tray-unread.ico', overlay: 'overlay-5.png' },
  { count: 10, toolTip: 'Velmo — 10 unread', image: 'tray-unread.ico', overlay: 'overlay-9plus.png' },
  { count: 150, toolTip: 'Velmo — 99+ unread', image: 'tray-unread.ico', overlay: 'overlay-9plus.png' },
  { count: 0, toolTip: 'Velmo', image: 'tray.ico', overlay: null },
])('Windows shows $count unread', ({ count, toolTip, image, overlay }) => {
  const { shell, window, tray } = openBadges('win32')
  // Starting from 7 makes the row for 0 prove that an earlier mark is taken away, not just that
  // none was ever set.
  showUnread(shell, 7)
  showUnread(shell, count)
  expect({ toolTip: tray.toolTip, image: nameOf(tray.image), overlay: nameOf(window.overlay.image) }).toEqual(
    {
      toolTip,
      image,
      overlay,
    },
  )
  // The taskbar button of a hidden window is gone, and the overlay with it.
  window.hide()
  // Wiping the overlay by hand plays the loss of the button, so the picture can only come back if
  // showing the window sets it again.
  window.overlay = { image: null, description: '' }
  window.show()
  expect(nameOf(window.overlay.image)).toBe(overlay)
})

test.each([
  [5, '5', 'Velmo — 5 unread'],
  [150, '99+', 'Velmo — 99+ unread'],
  [0, '', 'Velmo'],
])('macOS shows %i unread in the dock and beside its icon', (count, label, toolTip) => {
  const { shell, tray } = openBadges('darwin')
  showUnread(shell, 7)
  showUnread(shell, count)
  expect([control.badge, tray.title, tray.toolTip, nameOf(tray.image)]).toEqual([
    label,
    label,
    toolTip,
    'trayTemplate.png',
  ])
})

test('a count that came before the icon shows on it, and odd ones change nothing', () => {
  const shell = openShell('win32')
  // There is no tray yet, so the count is only kept in `shell.unread`, and `createTray` has to
  // pick it up from there.
  takeUnread(shell, 4)
  createTray(shell)
  // Each value fails a different part of the check: not whole, below zero, one above the limit of
  // 1,000,000, and not a number.
  for (const odd of [2.5, -1, 1_000_001, 'many']) takeUnread(shell, odd)
  expect([shell.unread, standIn.Tray.last!.toolTip]).toEqual([4, 'Velmo — 4 unread'])
})

test('the icon opens the window, and its menu on a right click or with Ctrl', () => {
  const { window, tray } = openBadges('darwin')
  window.hide()
  control.menus = []
  tray.emit('click', { ctrlKey: true })
  tray.emit('right-click', {})
  // Two menus, one for each of the events, while the window stays hidden and no menu is fixed to
  // the icon itself.
  expect([control.menus.length, window.isVisible(), tray.menu]).toEqual([2, false, null])
  tray.emit('click', { ctrlKey: false })
  expect(window.isVisible()).toBe(true)
})

test('every picture is there, and a missing one is told once', () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const windows = openBadges('win32').shell
  // These counts reach both tray pictures and every overlay: 1 to 9 have one each, and 10 uses
  // `9plus`.
  for (const count of [0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10]) showUnread(windows, count)
  expect([trayImage(openShell('darwin'), 0).isEmpty(), log.mock.calls]).toEqual([false, []])

  // Pictures are cached by full path, so another folder forces a new load. The second call then
  // finds the empty picture in the cache, which is why only one message is logged.
  const broken = { ...openShell('win32'), folder: '/nowhere' }
  expect([trayImage(broken, 0), trayImage(broken, 0)].map(image => image.isEmpty())).toEqual([true, true])
  expect(log.mock.calls).toEqual([['значок: нет картинки', 'tray.ico']])
  log.mockRestore()
})
