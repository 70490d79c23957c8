import type * as Electron from 'electron'
import { isOurs } from './addresses'

/** The desktop host and what the parts of the shell share. Tests hand in a host of their own. */
export type Shell = {
  readonly host: typeof Electron
  readonly platform: NodeJS.Platform
  /** Where the built shell lies, with its pictures and the interface in `web`. */
  readonly folder: string
  /** A run on a profile of its own that reports whether the interface loads, then ends. */
  readonly testRun: boolean
  /** Only one process may hold a profile; a second one acts on nothing. */
  primaryInstance: boolean
  /** What the next main window opens instead of `/`. */
  pendingPath: string | null
  mainWindow: Electron.BrowserWindow | null
  /** Kept here because an icon that nothing refers to vanishes at a random moment. */
  tray: Electron.Tray | null
  unread: number
  /** Closing the window closes it instead of hiding it. */
  quitting: boolean
  inCall: boolean
  onScreen: boolean
  closedToTray: boolean
  /** The page's process died or its load failed, and nobody has loaded it again yet. */
  pageLost: boolean
  /** The window asks for attention until it gets focus. */
  flashing: boolean
  /** Runs once a call ends. */
  afterCall: (() => void) | null
  /** The person has agreed to lose what the page alone has. */
  lettingGo: boolean
}

type Fixed = Pick<Shell, 'host' | 'platform' | 'folder' | 'testRun'>

export const createShell = (fixed: Fixed): Shell => ({
  ...fixed,
  primaryInstance: true,
  pendingPath: null,
  mainWindow: null,
  tray: null,
  unread: 0,
  quitting: false,
  inCall: false,
  onScreen: true,
  closedToTray: false,
  pageLost: false,
  flashing: false,
  afterCall: null,
  lettingGo: false,
})

export const liveWindow = ({ mainWindow }: Shell) =>
  mainWindow && !mainWindow.isDestroyed() ? mainWindow : null

export const sendToPage = (shell: Shell, channel: string, value: unknown) =>
  liveWindow(shell)?.webContents.send(channel, value)

type Message = Electron.IpcMainEvent | Electron.IpcMainInvokeEvent

/** A frame inside the page shares its window, so the frame that speaks decides. */
export const fromPage = ({ senderFrame }: Message) => isOurs(senderFrame?.url)

/** Obeys one-way messages of the page and drops everybody else's. */
export function onPage(shell: Shell, channel: string, obey: (value: unknown, event: Message) => void) {
  shell.host.ipcMain.on(channel, (event, value) => {
    if (fromPage(event)) obey(value, event)
  })
}

/** A call that ends lets what waited for it go on. */
export function setInCall(shell: Shell, on: boolean) {
  const ended = shell.inCall && !on
  shell.inCall = on
  if (ended) shell.afterCall?.()
}

export function visibleWindow(shell: Shell) {
  const window = liveWindow(shell)
  return window?.isVisible() && !window.isMinimized() ? window : null
}

type Question = Pick<Electron.MessageBoxOptions, 'type' | 'message' | 'detail' | 'buttons'>

/** The last button is the harmless answer: Enter and Escape give it. */
function withHarmless(question: Question) {
  const harmless = question.buttons!.length - 1
  return { ...question, defaultId: harmless, cancelId: harmless, noLink: true }
}

/** Whether the person chose the first button. A dialog attached to a hidden window would be hidden too. */
export async function confirms(shell: Shell, question: Question): Promise<boolean> {
  const options = withHarmless(question)
  const window = visibleWindow(shell)
  const { dialog } = shell.host
  const { response } = await (window
    ? dialog.showMessageBox(window, options)
    : dialog.showMessageBox(options))
  return response === 0
}

/** For what can't wait: nothing else of the shell runs until the person has answered. */
export function confirmsAtOnce(shell: Shell, question: Question): boolean {
  const options = withHarmless(question)
  const window = visibleWindow(shell)
  const { dialog } = shell.host
  return (window ? dialog.showMessageBoxSync(window, options) : dialog.showMessageBoxSync(options)) === 0
}

export const logFailure = (what: string, error: unknown) =>
  console.error(`${what}:`, error instanceof Error ? error.message : error)
