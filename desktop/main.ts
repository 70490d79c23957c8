/*
 * Starts the desktop app: it settles the profile and the single instance, registers what must
 * precede readiness, then runs the setup steps in order. The shell object is shared by them all
 * and carries the window, the pending link and the quitting mark. A link goes to an open window at
 * once or waits in pendingPath for the next one.
 */
import { mkdirSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import * as electron from 'electron'
import { deepLinkPath, findLink } from './addresses'
import { buildMenu } from './menu'
import { watchNetwork } from './network'
import { SCHEME, serveExport } from './origin'
import { obeyPage } from './page-channels'
import { allowMedia } from './permissions'
import { wirePicker } from './picker/picker'
import { createShell, liveWindow, type Shell } from './shell'
import { createTray } from './tray'
import { setupUpdates } from './updates/updates'
import { youtubeReferer } from './video-referer'
import { createWindow, openScreen, showMainWindow } from './window'

const UPDATE_SETUP_AFTER_MS = 5000

const { app } = electron
const testRun = Boolean(process.env.VELMO_SMOKE)
const shell = createShell({ host: electron, platform: process.platform, folder: __dirname, testRun })

// Before anything opens the profile: a test run must not touch the person's sign-in.
if (testRun) {
  const profile = join(tmpdir(), 'velmo-smoke')
  // The host refuses a folder that isn't there.
  mkdirSync(profile, { recursive: true })
  app.setPath('userData', profile)
}
// Comes after the profile is set, because the lock belongs to that folder: a test run doesn't
// compete with the person's running app.
shell.primaryInstance = app.requestSingleInstanceLock()
if (!shell.primaryInstance) app.quit()

shell.pendingPath = deepLinkPath(findLink(process.argv))
if (shell.primaryInstance && app.isPackaged && !testRun) app.setAsDefaultProtocolClient('velmo')

app.on('open-url', (event, link) => {
  event.preventDefault()
  openDeepLink(link)
})
// The host accepts privileged schemes only before it is ready, so this can't move into the steps
// below.
electron.protocol.registerSchemesAsPrivileged([SCHEME])
wirePicker(shell)
obeyPage(shell)

app.on('second-instance', (_, args) => {
  const link = findLink(args)
  if (liveWindow(shell)) {
    showMainWindow(shell, { steal: true })
    openDeepLink(link)
    return
  }
  // A second start without a link keeps the one already waiting. Before readiness only the path is
  // stored, as the setup creates the window itself.
  shell.pendingPath = deepLinkPath(link) ?? shell.pendingPath
  if (app.isReady()) createWindow(shell)
})
app.on('before-quit', () => {
  shell.quitting = true
})
app.on('window-all-closed', () => {
  if (shell.platform !== 'darwin') app.quit()
})

app.whenReady().then(() => {
  if (!shell.primaryInstance) return
  // Armed first and run late: no failing step stops updates, and the window doesn't wait for their client.
  setTimeout(runStep, UPDATE_SETUP_AFTER_MS, setupUpdates)
  for (const step of [
    serveExport,
    allowMedia,
    youtubeReferer,
    watchNetwork,
    buildMenu,
    createWindow,
    createTray,
  ])
    runStep(step)
  app.on('activate', () => {
    // A live window is brought forward; a new one is made only when no window of any kind is left.
    if (liveWindow(shell)) showMainWindow(shell)
    else if (electron.BrowserWindow.getAllWindows().length === 0) createWindow(shell)
  })
})

/**
 * Catches each step's error by itself, so a failing tray or menu doesn't keep the later steps from
 * running.
 */
function runStep(step: (shell: Shell) => void) {
  try {
    step(shell)
  } catch (error) {
    console.error(`запуск: ${step.name}:`, (error as Error)?.stack ?? error)
  }
}

function openDeepLink(link: unknown) {
  const path = deepLinkPath(link)
  if (path && shell.primaryInstance) openScreen(shell, path)
}
