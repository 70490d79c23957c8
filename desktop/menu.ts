/*
 * Builds the application menu as a template in the system's language and installs it. Most items
 * only pair a translated label with a role whose behaviour the host supplies. Undo, redo, zoom,
 * history and the site link have click handlers of their own, and those for undo, redo and zoom
 * act on the page of the window the click came with.
 */
import type { MenuItemConstructorOptions } from 'electron'
import { config } from '@/lib/config'
import type { Shell } from './shell'
import { menuText } from './texts'
import { goBack, goForward, openInBrowser } from './window'

type Items = MenuItemConstructorOptions[]
type Click = NonNullable<MenuItemConstructorOptions['click']>
type Role = MenuItemConstructorOptions['role']

const separator = { type: 'separator' } as const

/**
 * Gives nothing when there is no window, when the window has no page or when the page is
 * destroyed, so callers need a single check.
 */
const pageOf = (window: Parameters<Click>[1]) => {
  const contents = window && 'webContents' in window ? (window as Electron.BrowserWindow).webContents : null
  return contents?.isDestroyed() ? null : contents
}

/** A note undoes by itself, so the browser, which tells only of steps of its own, knows of none. */
const travel =
  (step: 'undo' | 'redo'): Click =>
  async (_, window) => {
    const contents = pageOf(window)
    const inputType = step === 'undo' ? 'historyUndo' : 'historyRedo'
    const event = `new InputEvent('beforeinput', { inputType: '${inputType}', bubbles: true, cancelable: true })`
    // The page is asked first. dispatchEvent returns false when a listener cancelled the event,
    // which means that the page took the step itself. A script that fails counts as true, so the
    // browser's own step still runs.
    const free = await contents
      ?.executeJavaScript(`document.activeElement?.dispatchEvent(${event})`)
      .catch(() => true)
    // Compared with false on purpose: without a focused element the result is undefined, and the
    // browser should act then too.
    if (free !== false) contents?.[step]()
  }

/** Sets the page's zoom as the standard commands do and tells the page, which keeps it as its setting. */
export const menuZoom =
  (step: number): Click =>
  (_, window) => {
    const contents = pageOf(window)
    if (!contents) return
    // A step of 0 means reset, not 'no change'. From level 0, a step of 0.5 gives a factor of
    // about 1.095.
    contents.setZoomLevel(step === 0 ? 0 : contents.getZoomLevel() + step)
    // Sent after the level is set, so the factor read here is the new one.
    contents.send('velmo:zoom-changed', contents.getZoomFactor())
  }

/** The host's ready-made menus are English only, and without one the editing shortcuts don't work. */
export function menuTemplate(shell: Shell): Items {
  const mac = shell.platform === 'darwin'
  const text = menuText(shell.host.app)
  const item = (label: keyof typeof text, role: Role) => ({ label: text[label], role })
  // Hidden entries exist for their shortcuts alone: the keypad keys and '=' zoom as well, while
  // the menu shows each command once.
  const zoom = (label: 'actualSize' | 'zoomIn' | 'zoomOut', key: string, step: number, visible = true) => ({
    label: text[label],
    accelerator: `CmdOrCtrl+${key}`,
    click: menuZoom(step),
    visible,
  })

  const application: Items = [
    item('about', 'about'),
    separator,
    item('services', 'services'),
    separator,
    item('hide', 'hide'),
    item('hideOthers', 'hideOthers'),
    item('showAll', 'unhide'),
    separator,
    item('quitMac', 'quit'),
  ]
  const macEditing: Items = [
    item('pasteAndMatchStyle', 'pasteAndMatchStyle'),
    item('delete', 'delete'),
    item('selectAll', 'selectAll'),
    separator,
    {
      label: text.substitutions,
      submenu: [
        item('showSubstitutions', 'showSubstitutions'),
        separator,
        item('smartQuotes', 'toggleSmartQuotes'),
        item('smartDashes', 'toggleSmartDashes'),
        item('textReplacement', 'toggleTextReplacement'),
      ],
    },
    {
      label: text.speech,
      submenu: [item('startSpeaking', 'startSpeaking'), item('stopSpeaking', 'stopSpeaking')],
    },
  ]
  // Undo and redo have no role, because a role would go straight to the browser and pass over a
  // page that keeps its own history.
  const edit: Items = [
    { label: text.undo, accelerator: 'CmdOrCtrl+Z', click: travel('undo') },
    { label: text.redo, accelerator: mac ? 'Shift+Cmd+Z' : 'Ctrl+Y', click: travel('redo') },
    separator,
    item('cut', 'cut'),
    item('copy', 'copy'),
    item('paste', 'paste'),
    ...(mac ? macEditing : [item('delete', 'delete'), separator, item('selectAll', 'selectAll')]),
  ]
  const view: Items = [
    { label: text.back, accelerator: mac ? 'Cmd+[' : 'Alt+Left', click: () => goBack(shell) },
    { label: text.forward, accelerator: mac ? 'Cmd+]' : 'Alt+Right', click: () => goForward(shell) },
    separator,
    item('reload', 'reload'),
    item('fullscreen', 'togglefullscreen'),
    separator,
    zoom('actualSize', '0', 0),
    zoom('zoomIn', 'Plus', 0.5),
    zoom('zoomOut', '-', -0.5),
    // The host reads Plus as Shift with the equals key.
    zoom('zoomIn', '=', 0.5, false),
    zoom('zoomIn', 'numadd', 0.5, false),
    zoom('zoomOut', 'numsub', -0.5, false),
  ]
  // Closing is listed only outside macOS, where the menu offers zooming and bringing all windows
  // to the front instead.
  const windows: Items = mac
    ? [item('minimize', 'minimize'), item('zoom', 'zoom'), separator, item('front', 'front')]
    : [item('minimize', 'minimize'), item('close', 'close')]
  const help: Items = [{ label: text.site, click: () => openInBrowser(shell, `https://${config.webHost}/`) }]
  // macOS shows the first menu under the app's name, so the application items must lead there.
  // Elsewhere that place is the file menu, which holds only quitting.
  return [
    mac
      ? { label: shell.host.app.name, submenu: application }
      : { label: text.file, submenu: [item('quit', 'quit')] },
    { label: text.edit, submenu: edit },
    { label: text.view, submenu: view },
    { ...item('window', 'window'), submenu: windows },
    { ...item('help', 'help'), submenu: help },
  ]
}

export function buildMenu(shell: Shell) {
  const { Menu } = shell.host
  Menu.setApplicationMenu(Menu.buildFromTemplate(menuTemplate(shell)))
}
