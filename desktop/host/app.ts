/*
 * Plays the part of Electron's app object: paths, readiness, the single-instance lock and the
 * order of events on the way out. Windows add themselves to its set and report back through
 * windowClosed, which quits when the last one goes unless a listener decides otherwise. Quitting
 * asks the before-quit listeners, closes the windows, and exits only if none is left. A second
 * launch on the same profile passes its arguments to the first over a socket.
 */
import { existsSync, linkSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import { homedir, tmpdir } from 'node:os'
import { join } from 'node:path'
import { stopChromium } from './chromium'
import { control } from './control'
import { createEvent, Emitter } from './emitter'
import { options } from './options'

// Under a name of its own: the keys that this machine encrypts are of no use to the real host.
const paths: Record<string, string> = {
  home: homedir(),
  userData: join(process.env.XDG_CONFIG_HOME ?? join(homedir(), '.config'), 'velmo-stand-in'),
  temp: tmpdir(),
  downloads: join(homedir(), 'Downloads'),
  exe: options.program ? join(options.program, 'Velmo.exe') : process.execPath,
}

/**
 * The little that quitting needs of a window; the window module imports this one, not the other
 * way round.
 */
type ClosableWindow = { close(): void; isDestroyed(): boolean }

class App extends Emitter {
  readonly name = 'Velmo'
  readonly isPackaged = options.packaged ?? false
  readonly windows = new Set<ClosableWindow>()
  readonly dock = {
    setBadge(text: string) {
      control.badge = text
    },
  }
  version = '0.0.0'
  #ready = false
  #quitting = false
  #exiting = false
  #lock: Server | null = null
  /** A second launch ends only once the first has its arguments. */
  #handover: Promise<unknown> = Promise.resolve()

  constructor() {
    super([
      'ready',
      'second-instance',
      'open-url',
      'activate',
      'before-quit',
      'will-quit',
      'quit',
      'window-all-closed',
      'browser-window-focus',
    ])
    this.setMaxListeners(0)
  }

  getName = () => this.name
  getVersion = () => this.version
  getLocale = () => 'en-GB'
  getPreferredSystemLanguages = () => [options.language ?? 'en-GB']
  getPath = (name: string) => paths[name]!
  /**
   * The lock and its socket lie in userData, so a change of that path counts only before the lock
   * is requested.
   */
  setPath(name: string, path: string) {
    if (!existsSync(path)) throw new Error(`Failed to set path: ${path} is missing`)
    paths[name] = path
  }
  isReady = () => this.#ready
  isExiting = () => this.#exiting
  whenReady = () =>
    this.#ready ? Promise.resolve() : new Promise<void>(resolve => this.once('ready', () => resolve()))
  focus() {}
  isInApplicationsFolder = () => control.inApplicationsFolder
  moveToApplicationsFolder = () => false
  setAsDefaultProtocolClient = () => true

  /**
   * The flag is set before the event, so a listener that asks isReady already hears true.
   */
  becomeReady() {
    this.#ready = true
    this.emit('ready', createEvent())
  }

  /** The process in the lock file owns the profile while it lives; only the owner ever removes the file. */
  requestSingleInstanceLock(): boolean {
    const folder = paths.userData!
    mkdirSync(folder, { recursive: true })
    const file = join(folder, 'instance.lock')
    const socket = join(folder, 'instance.sock')
    if (!takeFile(file)) {
      // Both an error and a close settle this, so a first instance that does not answer cannot
      // hold up the exit. The replies are drained, as the socket would not close otherwise.
      this.#handover = new Promise(resolve => {
        connect(socket).on('error', resolve).on('close', resolve).end(JSON.stringify(process.argv)).resume()
      })
      return false
    }
    process.on('exit', () => rmSync(file, { force: true }))
    // A socket left by a process that died would make listen fail.
    rmSync(socket, { force: true })
    // Half-open, so that this side stays writable after the client's end and closes the connection
    // itself.
    this.#lock = createServer({ allowHalfOpen: true }, client => {
      let text = ''
      client.on('error', () => {})
      client.on('data', data => {
        text += data
      })
      client.on('end', () => {
        client.end()
        this.emit('second-instance', createEvent(), JSON.parse(text), process.cwd(), null)
      })
    }).listen(socket)
    // The lock alone must not keep the process alive.
    this.#lock.unref()
    return true
  }

  quit() {
    // The real host answers a moment later too, so the script that asks still runs to its end.
    setImmediate(() => {
      const event = createEvent()
      this.emit('before-quit', event)
      if (event.defaultPrevented) return
      this.#quitting = true
      // Goes over a copy, since each window that closes leaves the set. The flag around it keeps
      // windowClosed from starting another quit.
      for (const window of [...this.windows]) window.close()
      this.#quitting = false
      // A window whose close was prevented is still here and calls off the quit.
      if (this.windows.size > 0) return
      this.emit('will-quit', createEvent())
      this.exit(0)
    })
  }

  async exit(code = 0) {
    if (this.#exiting) return
    this.#exiting = true
    this.emit('quit', createEvent(), code)
    this.#lock?.close()
    // The browser gets time to store its data, and a second launch to deliver its arguments.
    await Promise.all([stopChromium(), this.#handover])
    process.exit(code)
  }

  windowClosed(window: ClosableWindow) {
    this.windows.delete(window)
    if (this.windows.size > 0 || this.#quitting || this.#exiting) return
    if (this.listenerCount('window-all-closed') > 0) this.emit('window-all-closed')
    else this.quit()
  }
}

/** A link appears with its content, so nobody reads a lock that is only half written. */
function takeFile(file: string): boolean {
  const own = `${file}.${process.pid}`
  writeFileSync(own, String(process.pid))
  try {
    // Linking fails if the name exists, so of two launches at once only one gets the lock.
    linkSync(own, file)
    return true
  } catch {
    // A lock whose process has ended is removed and the attempt repeated.
    if (isRunning(Number(readFileSync(file, 'utf8')))) return false
    rmSync(file, { force: true })
    return takeFile(file)
  } finally {
    rmSync(own, { force: true })
  }
}

function isRunning(pid: number): boolean {
  try {
    // Signal 0 only tests that the process exists. Zero and negative numbers address process
    // groups and can succeed too, hence the check of the sign.
    process.kill(pid, 0)
    return pid > 0
  } catch {
    return false
  }
}

export const app = new App()
