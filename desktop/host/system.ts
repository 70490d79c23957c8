/*
 * Plays the parts of Electron that reach outside a window: menus, tray, pictures, dialogs, other
 * programs, updates, media access and encryption. Most of them meet in the shared control object:
 * what the shell does is recorded there, and what a person or the system would answer is read from
 * there. Reads happen at the time of the call, so a test can change control while the shell runs.
 * Encryption instead rests on options.keystore, which has to be set before the first text is
 * sealed or opened.
 */
import { spawn } from 'node:child_process'
import { createCipheriv, createDecipheriv, createHash, randomBytes } from 'node:crypto'
import { existsSync, readFileSync } from 'node:fs'
import type { BaseWindow, MenuItemConstructorOptions, MessageBoxOptions, NativeImage } from 'electron'
import { control } from './control'
import { Emitter } from './emitter'
import { options } from './options'

export class Menu {
  static application: Menu | null = null
  static buildFromTemplate = (items: MenuItemConstructorOptions[]) => new Menu(items)
  static setApplicationMenu(menu: Menu | null) {
    Menu.application = menu
  }

  constructor(readonly items: MenuItemConstructorOptions[]) {}

  popup() {
    // Nothing is drawn; the menu is kept so that its items can be looked at afterwards.
    control.menus.push(this)
  }
}

export class Tray extends Emitter {
  /**
   * Holds the newest tray, as each new one takes the place of the one before.
   */
  static last: Tray | null = null
  toolTip = ''
  title = ''
  menu: Menu | null = null

  constructor(public image: NativeImage) {
    super(['click', 'right-click'])
    Tray.last = this
  }

  setToolTip(text: string) {
    this.toolTip = text
  }
  setTitle(text: string) {
    this.title = text
  }
  setImage(image: NativeImage) {
    this.image = image
  }
  setContextMenu(menu: Menu | null) {
    this.menu = menu
  }
  /**
   * Pops up the menu it is given, not the one stored by setContextMenu.
   */
  popUpContextMenu = (menu: Menu) => menu.popup()
  isDestroyed = () => false
}

/** Only the pictures' presence and kind count here; an unreadable one is empty, as in the real host. */
export const nativeImage = {
  createFromPath(path: string) {
    const data = existsSync(path) ? readFileSync(path) : Buffer.alloc(0)
    // Reading four bytes from a shorter buffer would throw, so a missing or tiny file counts as 0
    // and ends up empty.
    const readable = data.readUInt32BE === undefined || data.length < 4 ? 0 : data.readUInt32BE(0)
    const known = readable === 0x89504e47 || readable === 0x00000100
    return {
      path,
      isEmpty: () => !known,
      setTemplateImage() {},
      toDataURL: () => (known ? `data:image/png;base64,${data.toString('base64')}` : ''),
    }
  },
}

export const dialog = {
  async showMessageBox(...values: [BaseWindow, MessageBoxOptions] | [MessageBoxOptions]) {
    // The window is optional and comes first, so the question is the last argument in both forms.
    const question = values.at(-1) as MessageBoxOptions
    // Recorded before the answer is awaited, so a question still open can already be seen.
    control.dialogs.push(question)
    return { response: await control.answer(question), checkboxChecked: false }
  },
  showMessageBoxSync(...values: [BaseWindow, MessageBoxOptions] | [MessageBoxOptions]) {
    const question = values.at(-1) as MessageBoxOptions
    control.dialogs.push(question)
    // Returned without awaiting, so control.answer has to give a plain number here.
    return control.answer(question)
  },
}

function open(target: string) {
  // Recorded first, so it is seen with or without a display. The error listener below keeps a
  // missing xdg-open from ending the process, and unref lets the host quit while the other program
  // runs.
  control.opened.push(target)
  // Without a display there are no other programs to open it.
  if (process.env.DISPLAY)
    spawn('xdg-open', [target], { stdio: 'ignore', detached: true })
      .on('error', () => console.error('Nothing here opens', target))
      .unref()
}

export const shell = {
  openExternal: async (address: string) => open(address),
  async openPath(path: string) {
    open(path)
    return ''
  },
  showItemInFolder: (path: string) => void control.revealed.push(path),
}

class PowerMonitor extends Emitter {
  getSystemIdleTime = () => control.idleSeconds
}

export const powerMonitor = new PowerMonitor(['resume'])
/** macOS's own updater: a test says when it has fetched what the client offers it. */
class AutoUpdater extends Emitter {
  setFeedURL() {}
  checkForUpdates() {}
  quitAndInstall() {
    control.installs += 1
  }
}

export const autoUpdater = new AutoUpdater(['before-quit-for-update', 'error', 'update-downloaded'])
export const nativeTheme = { shouldUseDarkColors: false }
export const screen = { getAllDisplays: () => control.workAreas.map(workArea => ({ workArea })) }

/** As on macOS, which asks a person once a device. */
export const systemPreferences = {
  getMediaAccessStatus: (device: 'microphone' | 'camera') => control.access[device] ?? 'not-determined',
  async askForMediaAccess(device: 'microphone' | 'camera') {
    // After a first camera request that is denied, access holds 'denied' and askedFor one entry; a
    // second request skips this block and answers false.
    if (!control.access[device]) {
      control.askedFor.push(device)
      control.access[device] = (await control.allows(device)) ? 'granted' : 'denied'
    }
    return control.access[device] === 'granted'
  },
}

export const desktopCapturer = { getSources: async () => control.sources }

/**
 * SHA-256 turns a keystore text of whatever length into the 32 bytes that AES-256 needs. Another
 * keystore gives another key, which can't open what was sealed before.
 */
const storeKey = () => createHash('sha256').update(options.keystore!).digest()

/** Without a key store the system protects nothing, and saying otherwise would leave keys in the clear. */
export const safeStorage = {
  isAsyncEncryptionAvailable: async () => options.keystore !== undefined,
  async encryptStringAsync(text: string) {
    // GCM must not see the same nonce twice under one key, hence fresh bytes for each text.
    const start = randomBytes(12)
    const cipher = createCipheriv('aes-256-gcm', storeKey(), start)
    const sealed = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
    // The layout is 12 bytes of nonce, 16 of tag, then the ciphertext, so 'hello' becomes 33
    // bytes. decryptStringAsync cuts at 12 and 28 and has to change along with this.
    return Buffer.concat([start, cipher.getAuthTag(), sealed])
  },
  async decryptStringAsync(sealed: Buffer) {
    const cipher = createDecipheriv('aes-256-gcm', storeKey(), sealed.subarray(0, 12))
    cipher.setAuthTag(sealed.subarray(12, 28))
    // If the key is another or a byte has changed, final throws and the promise rejects, so no
    // altered text is returned.
    const result = cipher.update(sealed.subarray(28), undefined, 'utf8') + cipher.final('utf8')
    return { result, shouldReEncrypt: false }
  },
}
