/*
 * Lets the person pick a screen or window in a window of its own and returns the pick as a
 * promise. `chooseDisplaySource` keeps the running picker in `open`, and the handlers of
 * `wirePicker` look there when the page loads, chooses or cancels. Each way out leads through
 * `finish`, which empties `open` and settles the promise. `wirePicker` has to run first, or the
 * page gets no payload.
 */
import { join } from 'node:path'
import type {
  BrowserWindow,
  DesktopCapturerSource,
  IpcMainEvent,
  IpcMainInvokeEvent,
  NativeImage,
} from 'electron'
import { logFailure, type Shell, visibleWindow } from '../shell'
import type { Language } from '../texts'
import type { PickerItem, PickerPayload } from './payload'
import { PICKER_TEXT } from './texts'

export type Choice = { source: DesktopCapturerSource; audio: boolean }

type OpenPicker = {
  window: BrowserWindow
  /**
   * The sources stay in this process. The page sees the payload alone and names its choice by id.
   */
  sources: DesktopCapturerSource[]
  payload: PickerPayload
  finish(choice: Choice | null): void
}

let open: OpenPicker | null = null

const picture = (image: NativeImage | null) => (image && !image.isEmpty() ? image.toDataURL() : null)

function pickerItems(sources: DesktopCapturerSource[], text: PickerPayload['text']): PickerItem[] {
  let screens = 0
  return sources.flatMap(({ id, name, thumbnail, appIcon }) => {
    const kind = id.startsWith('screen:') ? 'screen' : 'window'
    // Counts named screens too: when the first has a name and the second has none, the second
    // becomes "Screen 2".
    if (kind === 'screen') screens += 1
    const title = name.trim() || (kind === 'screen' ? text.screen.replace('%d', String(screens)) : '')
    // Windows without a name are the system's invisible ones.
    return title ? [{ id, kind, name: title, thumbnail: picture(thumbnail), icon: picture(appIcon) }] : []
  })
}

/** Before any picker opens: its page may load, choose and cancel, and nothing else. */
export function wirePicker({ host }: Shell) {
  // Null for any sender but the page of the picker that is open now, so a late message from a
  // closed one does nothing.
  const caller = ({ sender }: IpcMainEvent | IpcMainInvokeEvent) =>
    open && !open.window.isDestroyed() && sender === open.window.webContents ? open : null
  host.ipcMain.handle('velmo-picker:load', event => caller(event)?.payload ?? null)
  host.ipcMain.on('velmo-picker:cancel', event => caller(event)?.finish(null))
  host.ipcMain.on('velmo-picker:choose', (event, id, audio) => {
    const picker = caller(event)
    // Searched among the items shown, not the sources: a nameless window was left out of them and
    // can't be chosen by its id.
    const item = picker?.payload.items.find(item => item.id === id)
    const source = picker?.sources.find(source => source.id === item?.id)
    if (picker && source) picker.finish({ source, audio: picker.payload.allowAudio && audio === true })
  })
}

type Options = { language: Language; allowAudio: boolean }

/** Asks the person what to share. Null: cancelled, closed, or another picker is open. */
export function chooseDisplaySource(
  shell: Shell,
  sources: DesktopCapturerSource[],
  { language, allowAudio }: Options,
): Promise<Choice | null> {
  if (open) return Promise.resolve(null)
  const text = PICKER_TEXT[language]
  const dark = shell.host.nativeTheme.shouldUseDarkColors
  const payload = { text, dark, allowAudio, items: pickerItems(sources, text) }
  const window = createPickerWindow(shell, payload)
  return new Promise(resolve => {
    const finish = (choice: Choice | null) => {
      // Closing the window below fires `closed`, which calls this again with null. By then `open`
      // is empty, so the first choice stands. Comparing windows also keeps an old picker's late
      // event from ending a newer one.
      if (open?.window !== window) return
      open = null
      resolve(choice)
      if (!window.isDestroyed()) window.close()
    }
    open = { window, sources, payload, finish }
    window.on('closed', () => finish(null))
    // The window is created hidden and appears only when its page can be painted, without a blank
    // flash.
    window.once('ready-to-show', () => window.show())
    window.loadFile(join(shell.folder, 'picker.html')).catch(error => {
      logFailure('окно выбора экрана', error)
      finish(null)
    })
  })
}

function createPickerWindow(shell: Shell, { text, dark }: PickerPayload): BrowserWindow {
  const { host, platform, folder } = shell
  const mac = platform === 'darwin'
  // With no visible main window the picker stands alone and isn't modal.
  const parent = visibleWindow(shell) ?? undefined
  const window = new host.BrowserWindow({
    width: 760,
    height: 560,
    minWidth: 420,
    minHeight: 360,
    show: false,
    title: text.title,
    minimizable: false,
    maximizable: false,
    fullscreenable: false,
    autoHideMenuBar: true,
    backgroundColor: dark ? '#1C1C1E' : '#FFFFFF',
    parent,
    // On macOS a modal window is a sheet that the narrow main window can't hold.
    modal: !mac && parent !== undefined,
    webPreferences: {
      preload: join(folder, 'picker-preload.cjs'),
      contextIsolation: true,
      nodeIntegration: false,
      sandbox: true,
      spellcheck: false,
    },
  })
  if (!mac) window.removeMenu()
  window.webContents.setWindowOpenHandler(() => ({ action: 'deny' }))
  // The page holds the bridge, so it may not leave its own file. `loadFile` isn't affected: calls
  // from this process don't fire `will-navigate`.
  window.webContents.on('will-navigate', event => event.preventDefault())
  return window
}
