/*
 * Imitates Electron's window on top of a WebContents: methods change private flags and emit the
 * matching events, without a real window to confirm them. A window joins the app's set when
 * constructed and leaves it in destroy, which is where both close and the end of its contents
 * arrive. Focus is shared through that set, so that focusing one window blurs the others.
 */
import { resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { BrowserWindowConstructorOptions, NativeImage, Rectangle } from 'electron'
import { app } from './app'
import { control } from './control'
import { createEvent, Emitter } from './emitter'
import { WebContents } from './web-contents'

/**
 * The change to or from full screen takes effect only after this delay, so isFullScreen keeps its
 * old answer right after the call.
 */
const FULL_SCREEN_MS = 50

/** A window's state and events, kept here: Chromium's own windows report none of them. */
export class BrowserWindow extends Emitter {
  readonly webContents: WebContents
  title: string
  flashing = false
  contentProtected = false
  overlay: { image: NativeImage | null; description: string } = { image: null, description: '' }
  #bounds: Rectangle
  #visible = false
  #minimized = false
  #focused = false
  #fullScreen = false
  #destroyed = false

  constructor(readonly options: BrowserWindowConstructorOptions = {}) {
    super([
      'ready-to-show',
      'show',
      'hide',
      'minimize',
      'restore',
      'focus',
      'blur',
      'close',
      'closed',
      'session-end',
      'enter-full-screen',
      'leave-full-screen',
      'app-command',
    ])
    this.title = options.title ?? 'Velmo'
    const { x = 0, y = 0, width = 800, height = 600 } = options
    this.#bounds = { x, y, width, height }
    this.webContents = new WebContents(options)
    this.webContents.once('did-finish-load', () => this.emit('ready-to-show'))
    // The two destroy each other; the flag in destroy ends the circle.
    this.webContents.on('destroyed', () => this.destroy())
    app.windows.add(this)
    if (options.show !== false) this.show()
  }

  /**
   * The cast relies on this constructor being what fills the set.
   */
  static getAllWindows = () => [...app.windows] as BrowserWindow[]

  loadURL = (address: string) => this.webContents.loadURL(address)
  loadFile = (path: string) => this.loadURL(pathToFileURL(resolve(path)).href)

  isVisible = () => this.#visible
  isMinimized = () => this.#minimized
  isFocused = () => this.#focused
  isFullScreen = () => this.#fullScreen
  isDestroyed = () => this.#destroyed

  /**
   * A window that is already visible emits no second show but still takes the focus.
   */
  show() {
    if (!this.#visible) {
      this.#visible = true
      this.emit('show', createEvent())
    }
    this.focus()
  }
  hide() {
    if (!this.#visible) return
    // Blurs first, so listeners hear of the lost focus while the window still counts as visible.
    this.blur()
    this.#visible = false
    this.emit('hide', createEvent())
  }
  minimize() {
    if (this.#minimized) return
    this.blur()
    this.#minimized = true
    this.emit('minimize', createEvent())
  }
  /**
   * Brings back the window but not its focus, which needs a call of its own.
   */
  restore() {
    if (!this.#minimized) return
    this.#minimized = false
    this.emit('restore', createEvent())
  }
  focus() {
    if (this.#focused || !this.#visible || this.#minimized) return
    // The others blur before this one is marked, so two windows are not focused at once and blur
    // comes before focus.
    for (const window of app.windows) if (window !== this) (window as BrowserWindow).blur()
    this.#focused = true
    if (process.env.DISPLAY) this.webContents.bringToFront()
    this.emit('focus', createEvent())
    app.emit('browser-window-focus', createEvent(), this)
  }
  blur() {
    if (!this.#focused) return
    this.#focused = false
    this.emit('blur', createEvent())
  }
  setFullScreen(on: boolean) {
    setTimeout(() => {
      this.#fullScreen = on
      this.emit(on ? 'enter-full-screen' : 'leave-full-screen', createEvent())
    }, FULL_SCREEN_MS)
  }

  getBounds = () => this.#bounds
  setPosition(x: number, y: number) {
    // Makes a new object, so bounds handed out earlier keep their values.
    this.#bounds = { ...this.#bounds, x, y }
  }
  /**
   * An 800 by 600 window in a work area of 1920 by 1080 at the origin lands at 560, 240.
   */
  center() {
    const { x, y, width, height } = control.workAreas[0]!
    this.setPosition(x + (width - this.#bounds.width) / 2, y + (height - this.#bounds.height) / 2)
  }

  flashFrame(on: boolean) {
    this.flashing = on
  }
  setContentProtection(on: boolean) {
    this.contentProtected = on
  }
  setOverlayIcon(image: NativeImage | null, description: string) {
    this.overlay = { image, description }
  }
  removeMenu() {}

  /**
   * A listener can keep the window open by preventing the event; destroy does not ask.
   */
  close() {
    const event = createEvent()
    this.emit('close', event)
    if (!event.defaultPrevented) this.destroy()
  }
  destroy() {
    if (this.#destroyed) return
    // Set before the contents go, because their destroyed event calls this method again.
    this.#destroyed = true
    this.webContents.destroy()
    this.emit('closed')
    // Comes last, as the app may begin to quit once its final window is gone.
    app.windowClosed(this)
  }
}
