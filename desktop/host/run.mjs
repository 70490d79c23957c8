import { spawn, spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { ensureChromium, findChromium } from '../../scripts/ensure.mjs'

// node desktop/host/run.mjs [links]: opens the built application in its own window.
const require = createRequire(import.meta.url)
const from = path => fileURLToPath(new URL(path, import.meta.url))
const folder = process.env.VELMO_APP ?? from('../../build/app')
const args = process.argv.slice(2)

/** Requiring the package itself would start a download. */
const electron = dirname(require.resolve('electron/package.json'))

function findProgram() {
  const named = join(electron, 'path.txt')
  // path.txt names the program within dist; it may be there while the program is not, so both are
  // checked.
  const program = existsSync(named) && join(electron, 'dist', readFileSync(named, 'utf8'))
  return program && existsSync(program) ? program : null
}

async function fetchProgram() {
  console.log('Fetching the desktop host, once …')
  const own = createRequire(join(electron, 'install.js'))
  const { downloadArtifact } = own('@electron/get')
  const { stdout, platform, arch } = process
  const getProgressCallback = async ({ percent }) => {
    if (stdout.isTTY) stdout.write(`\r${Math.floor(percent * 100)} %${percent === 1 ? '\n' : ''}`)
  }
  try {
    await downloadArtifact({
      artifactName: 'electron',
      version: own('./package.json').version,
      checksums: own('./checksums.json'),
      cacheRoot: process.env.electron_config_cache,
      platform,
      arch,
      downloadOptions: { quiet: true, getProgressCallback },
    })
  } catch {
    // A failed download is not fatal: null sends the caller on to Chromium.
    return null
  }
  // The package's own script unpacks what has come.
  spawnSync(process.execPath, [join(electron, 'install.js')], { stdio: 'ignore' })
  // The result of the install script is ignored, so only a program found on the disk counts as
  // success.
  return findProgram()
}

const { DISPLAY, WAYLAND_DISPLAY, VELMO_STAND_IN } = process.env
// On Linux the program ends at once without a display, and as root without this flag.
const hasDisplay = process.platform !== 'linux' || Boolean(DISPLAY || WAYLAND_DISPLAY)
const flags = process.platform === 'linux' && process.getuid?.() === 0 ? ['--no-sandbox'] : []

const program = VELMO_STAND_IN || !hasDisplay ? null : (findProgram() ?? (await fetchProgram()))
if (program) {
  const child = spawn(program, [...flags, folder, ...args], { stdio: 'inherit' })
  // A child ended by a signal has the code null, which is reported as 1.
  child.on('exit', code => process.exit(code ?? 1))
  // Passing the signal on, and not ending here, lets the child close first and its exit end this
  // process.
  for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => child.kill(signal))
} else {
  if (hasDisplay && !VELMO_STAND_IN)
    console.log('The desktop host could not be fetched: running on Chromium.')
  if (!DISPLAY) console.log('There is no display: running without a window.')
  ensureChromium()
  const { main, version } = require(join(folder, 'package.json'))
  const application = { main: join(folder, main), version, args, chromium: findChromium() }
  require(join(folder, '../host/start.cjs')).startShell(application)
}
