import { randomBytes } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import Module from 'node:module'
import { join } from 'node:path'
import { app } from './app'
import { command, startChromium } from './chromium'
import { control } from './control'
import { standIn } from './electron'
import { options } from './options'

const loader = Module as unknown as { _load(name: string, ...others: unknown[]): unknown }

type Application = { main: string; version: string; args: string[]; chromium: string }

/** Lies beside what it encrypts, so it protects nothing: it lets one try what needs a key store. */
function ownKeystore() {
  const folder = app.getPath('userData')
  const file = join(folder, 'keystore')
  mkdirSync(folder, { recursive: true })
  if (!existsSync(file)) writeFileSync(file, randomBytes(32).toString('hex'), { mode: 0o600 })
  return readFileSync(file, 'utf8')
}

/** Runs the shell's built main script in this process, with the stand-in in place of the desktop host. */
export function startShell({ main, version, args, chromium }: Application) {
  const { platform, program, speed, controlled } = options
  if (platform) Object.defineProperty(process, 'platform', { value: platform })
  if (program) Object.defineProperty(process, 'resourcesPath', { value: program })
  if (speed) hurry(speed)
  if (controlled) process.on('message', obeyTest).on('disconnect', () => app.exit(1))
  options.keystore ??= ownKeystore()
  app.version = version
  process.argv = [process.execPath, main, ...args]
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => app.quit())
  const load = loader._load
  loader._load = (name, ...others) => (name === 'electron' ? standIn : load(name, ...others))
  loader._load(main, null, true)
  // By then a second launch has asked to quit.
  setImmediate(() => {
    if (!app.isExiting()) startBrowser(chromium)
  })
}

async function startBrowser(chromium: string) {
  const folder = join(app.getPath('userData'), 'chromium')
  mkdirSync(folder, { recursive: true })
  const flags = [
    `--user-data-dir=${folder}`,
    '--no-first-run',
    '--no-default-browser-check',
    // Without this the page reaches no server on this machine.
    '--disable-features=LocalNetworkAccessChecks',
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-sync',
    '--disable-renderer-backgrounding',
    '--disable-backgrounding-occluded-windows',
    '--disable-background-timer-throttling',
    '--autoplay-policy=document-user-activation-required',
    // The page asks the shell for microphone, camera and screen; Chromium need not ask again.
    '--use-fake-ui-for-media-stream',
    // Otherwise a bar over the page warns of these flags.
    '--test-type',
  ]
  // With a display the first window is one without tabs or an address bar.
  if (process.env.DISPLAY) flags.push('--app=data:text/html,<title>Velmo</title>', '--window-size=1180,820')
  else flags.push('--headless=new', '--no-startup-window', '--use-fake-device-for-media-stream')
  if (process.getuid?.() === 0) flags.push('--no-sandbox')
  startChromium(chromium, flags, () => app.exit(1))
  const { product } = await command('Browser.getVersion')
  const versions = { ...process.versions, electron: `stand-in (${product})` }
  Object.defineProperty(process, 'versions', { value: versions })
  await command('Target.setDiscoverTargets', { discover: true })
  app.becomeReady()
}

function hurry(times: number) {
  const { now } = Date
  const start = now()
  const { setTimeout, setInterval } = globalThis
  Date.now = () => start + (now() - start) * times
  const faster = (set: CallableFunction) =>
    Object.assign(
      (run: unknown, ms = 0, ...values: unknown[]) => set(run, ms / times, ...values),
      set,
    ) as never
  globalThis.setTimeout = faster(setTimeout)
  globalThis.setInterval = faster(setInterval)
}

type Order = { id: number; code: string; values: unknown[] }

/** A test sends a function as text and gets its answer. */
async function obeyTest({ id, code, values }: Order) {
  try {
    const run = new Function(`return (${code})`)()
    process.send!({ id, value: await run({ ...standIn, control }, ...values) })
  } catch (error) {
    process.send!({ id, error: String(error) })
  }
}
