import { join } from 'node:path'
import type { BrowserWindow } from 'electron'
import type { WindowState } from '@/lib/desktop/bridge'
import { passedSince } from '@/lib/timers'
import { isCallOrMail, isFilesUrl, isOurs, isWebUrl, ORIGIN } from './addresses'
import { showOverlay } from './badges'
import { attachContextMenu } from './context-menu'
import { loadPressed, wireDownloads } from './downloads'
import { LANGUAGES } from './languages'
import { trimRenderer } from './memory-trim'
import { liveWindow, logFailure, type Shell, sendToPage } from './shell'
import { reportLoad } from './smoke'
import { mayLeavePage } from './unsaved'
import { watchRenderer } from './watchdog'

const FULL_SCREEN_LEFT_MS = 300
const FULL_SCREEN_LIMIT_MS = 2000
/** The pages of bots may open windows without a press, and here no browser holds them back. */
const MOST_OPENED = 5
const WITHIN_MS = 10_000

function atMost(times: number): () => boolean {
  let allowed: number[] = []
  return () => {
    allowed = allowed.filter(at => passedSince(at) < WITHIN_MS)
    return allowed.length < times && allowed.push(Date.now()) > 0
  }
}

function createBrowserWindow({ host, platform, folder }: Shell) {
  return new host.BrowserWindow({
    width: 1180,
    height: 820,
    minWidth: 380,
    minHeight: 520,
    show: false,
    backgroundColor: '#F4F7FD',
    // The window buttons stand in the middle of the strip that the interface draws. On Windows the same
    // setting takes the whole frame away, with its close button.
    ...(platform === 'darwin'
      ? { titleBarStyle: 'hidden' as const, trafficLightPosition: { x: 14, y: 11 } }
      : { icon: join(folder, 'icon.ico'), autoHideMenuBar: true }),
    webPreferences: {
      preload: join(folder, 'preload.cjs'),
      contextIsolation: true,
      nodeIntegration: false,
      sandbox: true,
      webSecurity: true,
      // A hidden window goes on counting messages and ringing for calls.
      backgroundThrottling: false,
      v8CacheOptions: 'bypassHeatCheck',
      // The viewer of PDF files is one.
      plugins: true,
      additionalArguments: [`${LANGUAGES}${host.app.getPreferredSystemLanguages().join(',')}`],
    },
  })
}

export function createWindow(shell: Shell) {
  const window = createBrowserWindow(shell)
  const { webContents } = window
  shell.mainWindow = window
  shell.onScreen = true
  shell.closedToTray = false
  shell.pageLost = false
  window.once('ready-to-show', () => window.show())

  const path = shell.pendingPath ?? '/'
  shell.pendingPath = null
  if (shell.testRun) reportLoad(shell, window)
  wireDownloads(shell, webContents.session)

  const mayOpen = atMost(MOST_OPENED)
  const leave = (address: string, opens: (address: string) => boolean) => {
    if (isFilesUrl(address)) loadPressed(shell, 'request', address)
    else if (opens(address) && mayOpen()) openOutside(shell, address)
  }
  webContents.setWindowOpenHandler(({ url }) => {
    // The pages of bots get here without a press, and may call nobody.
    leave(url, isWebUrl)
    return { action: 'deny' }
  })
  webContents.on('will-navigate', event => {
    if (isOurs(event.url)) return
    event.preventDefault()
    leave(event.url, address => isWebUrl(address) || isCallOrMail(address))
  })
  // Shift and Alt switch the keyboard's language there, and Alt alone would move the focus to the menu bar.
  if (shell.platform === 'win32')
    webContents.on('before-input-event', (event, { type, key, shift }) => {
      if (type === 'keyDown' && key === 'Alt' && shift) event.preventDefault()
    })
  webContents.on('will-prevent-unload', event => {
    if (mayLeavePage(shell)) event.preventDefault()
    else stay(shell)
  })
  watchRenderer(shell, window)
  trimRenderer(shell, window)
  attachContextMenu(shell, window)

  window.on('close', event => {
    if (shell.quitting || !shell.tray) return
    event.preventDefault()
    hideMainWindow(shell, window)
  })
  // A shutdown ends the program without its ordinary end, and the page's storage gets to the disk late.
  const { session } = webContents
  const flush = () => session.flushStorageData()
  window.on('hide', flush)
  window.on('blur', flush)
  // A window that hides instead of closing would hold up a shutdown. The question before it can still be
  // answered with no, by any program.
  window.on('session-end', () => {
    shell.quitting = true
    flush()
  })
  const endAttention = () => {
    if (shell.flashing && !window.isDestroyed()) window.flashFrame(false)
    shell.flashing = false
  }
  window.on('focus', endAttention)
  window.on('closed', () => {
    endAttention()
    if (shell.mainWindow === window) shell.mainWindow = null
  })
  window.on('app-command', (_, command) => {
    if (command === 'browser-backward') goBack(shell)
    if (command === 'browser-forward') goForward(shell)
  })
  const seen = (onScreen: boolean) => () => {
    shell.onScreen = onScreen
    sendWindowState(shell)
  }
  window.on('show', () => {
    shell.closedToTray = false
    showOverlay(shell)
  })
  window.on('show', seen(true))
  window.on('restore', seen(true))
  window.on('hide', seen(false))
  window.on('minimize', seen(false))
  // The bridge of a fresh page knows only "shown".
  webContents.on('dom-ready', () => sendWindowState(shell))

  openPath(window, path)
}

/** Loads a screen from scratch; a load that fails is the watchdog's business. */
function openPath(window: BrowserWindow, path: string) {
  window.loadURL(ORIGIN + path).catch(() => {})
}

export function windowState({ closedToTray, onScreen }: Shell, minimised: boolean): WindowState {
  if (closedToTray) return 'hidden'
  return onScreen && !minimised ? 'shown' : 'background'
}

function sendWindowState(shell: Shell) {
  const window = liveWindow(shell)
  if (window) sendToPage(shell, 'velmo:window-state', windowState(shell, window.isMinimized()))
}

export function showMainWindow(shell: Shell, { steal = false } = {}) {
  const window = liveWindow(shell)
  if (!window) {
    if (shell.host.app.isReady()) createWindow(shell)
    return
  }
  if (steal && shell.platform === 'darwin') shell.host.app.focus({ steal: true })
  if (shell.pageLost) {
    shell.pageLost = false
    window.webContents.reload()
  }
  if (window.isMinimized()) window.restore()
  // It may have been hidden on a display that is gone.
  if (!window.isFullScreen() && !isInReach(shell, window)) window.center()
  window.show()
  window.focus()
}

/** The person has something there that isn't kept yet. */
function stay(shell: Shell) {
  shell.quitting = false
  showMainWindow(shell)
}

/** As much of the title bar as one can take hold of. */
const GRIP = { width: 100, height: 16 }
const TITLE_BAR = 32

const shared = (from: number, size: number, otherFrom: number, otherSize: number) =>
  Math.min(from + size, otherFrom + otherSize) - Math.max(from, otherFrom)

function isInReach({ host }: Shell, window: BrowserWindow) {
  const { x, y, width } = window.getBounds()
  return host.screen
    .getAllDisplays()
    .some(
      ({ workArea: area }) =>
        shared(x, width, area.x, area.width) >= GRIP.width &&
        shared(y, TITLE_BAR, area.y, area.height) >= GRIP.height,
    )
}

/** Opens a screen from outside: by the page's own router when it runs, so that a call goes on. */
export function openScreen(shell: Shell, path: string) {
  const window = liveWindow(shell)
  if (!window) {
    shell.pendingPath = path
    if (shell.host.app.isReady()) createWindow(shell)
    return
  }
  if (shell.pageLost || window.webContents.isLoadingMainFrame()) {
    shell.pageLost = false
    openPath(window, path)
  } else sendToPage(shell, 'velmo:open-path', path)
  showMainWindow(shell)
}

function hideMainWindow(shell: Shell, window: BrowserWindow) {
  // An open microphone must not go on in a window that is nowhere to be seen.
  if (shell.inCall) window.minimize()
  else if (window.isFullScreen()) leaveFullScreen(shell, window)
  else intoTray(shell, window)
}

/** A window hidden in full screen, or while leaving it, leaves a black desktop behind. */
function leaveFullScreen(shell: Shell, window: BrowserWindow) {
  const hide = () => {
    if (!window.isDestroyed() && !window.isFullScreen()) intoTray(shell, window)
  }
  const left = () => {
    clearTimeout(limit)
    setTimeout(hide, FULL_SCREEN_LEFT_MS)
  }
  // Full screen of a video can end without a report.
  const limit = setTimeout(() => {
    window.removeListener('leave-full-screen', left)
    hide()
  }, FULL_SCREEN_LIMIT_MS)
  window.once('leave-full-screen', left)
  window.setFullScreen(false)
}

function intoTray(shell: Shell, window: BrowserWindow) {
  shell.closedToTray = true
  window.hide()
  // A window that others cover may report no hiding.
  sendWindowState(shell)
}

const openOutside = ({ host }: Shell, address: string) =>
  void host.shell.openExternal(address).catch(error => logFailure('ссылка', error))

export function openInBrowser(shell: Shell, address: string) {
  if (isWebUrl(address)) openOutside(shell, address)
}

export function goBack(shell: Shell) {
  const history = liveWindow(shell)?.webContents.navigationHistory
  if (history?.canGoBack()) history.goBack()
}

export function goForward(shell: Shell) {
  const history = liveWindow(shell)?.webContents.navigationHistory
  if (history?.canGoForward()) history.goForward()
}
