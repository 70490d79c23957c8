import { showUnread, trayImage } from './badges'
import { logFailure, type Shell } from './shell'
import { menuText } from './texts'
import { showMainWindow } from './window'

function trayMenu(shell: Shell) {
  const { app, Menu } = shell.host
  const text = menuText(app)
  return Menu.buildFromTemplate([
    { label: text.trayOpen, click: () => showMainWindow(shell, { steal: true }) },
    { type: 'separator' },
    { label: shell.platform === 'darwin' ? text.quitMac : text.quit, click: () => app.quit() },
  ])
}

/** Other systems get no icon: their window closes for real, since nothing would bring a hidden one back. */
export function createTray(shell: Shell) {
  const mac = shell.platform === 'darwin'
  if (shell.tray || (!mac && shell.platform !== 'win32')) return
  try {
    shell.tray = new shell.host.Tray(trayImage(shell, 0))
  } catch (error) {
    logFailure('значок', error)
    return
  }
  const { tray } = shell
  tray.setToolTip('Velmo')
  const open = () => showMainWindow(shell, { steal: true })
  if (mac) {
    // An attached menu would open on a left click too, which then never reaches the window.
    const popUp = () => tray.popUpContextMenu(trayMenu(shell))
    tray.on('click', event => (event.ctrlKey ? popUp() : open()))
    tray.on('right-click', popUp)
  } else {
    tray.setContextMenu(trayMenu(shell))
    tray.on('click', open)
  }
  if (shell.unread > 0) showUnread(shell, shell.unread)
}
