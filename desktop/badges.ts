import { join } from 'node:path'
import type { NativeImage } from 'electron'
import { liveWindow, type Shell } from './shell'
import { menuText } from './texts'

const images = new Map<string, NativeImage>()

function trayFile({ host, folder }: Shell, name: string): NativeImage {
  const path = join(folder, 'tray', name)
  let image = images.get(path)
  if (!image) {
    image = host.nativeImage.createFromPath(path)
    // The loader gives an empty, invisible picture for a missing file and no error.
    if (image.isEmpty()) console.error('значок: нет картинки', name)
    images.set(path, image)
  }
  return image
}

export function trayImage(shell: Shell, count: number): NativeImage {
  if (shell.platform !== 'darwin') return trayFile(shell, count > 0 ? 'tray-unread.ico' : 'tray.ico')
  const image = trayFile(shell, 'trayTemplate.png')
  image.setTemplateImage(true)
  return image
}

const countLabel = (count: number) => (count > 99 ? '99+' : count > 0 ? String(count) : '')

const describeUnread = ({ host, unread }: Shell) =>
  menuText(host.app).unread.replace('%d', countLabel(unread))

/** The number on the Windows taskbar button; the button loses it whenever the window is hidden. */
export function showOverlay(shell: Shell) {
  const window = liveWindow(shell)
  if (shell.platform !== 'win32' || !window) return
  if (shell.unread === 0) window.setOverlayIcon(null, '')
  else {
    const name = shell.unread > 9 ? '9plus' : shell.unread
    window.setOverlayIcon(trayFile(shell, `overlay-${name}.png`), describeUnread(shell))
  }
}

export function showUnread(shell: Shell, count: number) {
  shell.unread = count
  const label = countLabel(count)
  // The system's own badge count needs a permission for notifications that nobody asks for.
  if (shell.platform === 'darwin') shell.host.app.dock?.setBadge(label)
  showOverlay(shell)
  const { tray } = shell
  if (!tray || tray.isDestroyed()) return
  tray.setToolTip(count > 0 ? describeUnread(shell) : 'Velmo')
  if (shell.platform === 'darwin') tray.setTitle(label, { fontType: 'monospacedDigit' })
  else tray.setImage(trayImage(shell, count))
}

const MOST_UNREAD = 1_000_000

export function takeUnread(shell: Shell, value: unknown) {
  const count = Number(value)
  if (Number.isInteger(count) && count >= 0 && count <= MOST_UNREAD && count !== shell.unread)
    showUnread(shell, count)
}
