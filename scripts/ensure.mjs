// What the commands need before they can run: plain Node, since no package may be there yet.
import { execFileSync, spawnSync } from 'node:child_process'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

export const root = fileURLToPath(new URL('..', import.meta.url))
const installed = `${root}node_modules/.velmo-lock`

/** Runs a command with its output shown; ends the process with its code when it fails. */
export function run(command, args, options = {}) {
  const { status, error } = spawnSync(command, args, { cwd: root, stdio: 'inherit', ...options })
  if (error) console.error(`${command}: ${error.message}`)
  if (status !== 0) process.exit(status || 1)
}

/** Installs the packages where they are missing or older than the lock file. */
export function ensurePackages() {
  const lock = readFileSync(`${root}package-lock.json`, 'utf8')
  if (existsSync(installed) && readFileSync(installed, 'utf8') === lock) return
  // The desktop host's program is fetched by `npm run desktop` alone.
  const env = { ...process.env, ELECTRON_SKIP_BINARY_DOWNLOAD: '1' }
  const npm = args =>
    spawnSync('npm', [...args, '--no-audit', '--no-fund'], { cwd: root, stdio: 'inherit', env })
  if (npm(['ci']).status !== 0 && npm(['install', '--no-save']).status !== 0) {
    console.error(
      'The packages could not be installed. Check the connection to the npm registry and try again.',
    )
    process.exit(1)
  }
  writeFileSync(installed, lock)
}

export const onPath = name => {
  try {
    return execFileSync('which', [name], { encoding: 'utf8', stdio: ['ignore', 'pipe', 'ignore'] }).trim()
  } catch {
    return ''
  }
}

export const findChromium = () =>
  process.env.CHROMIUM || ['chromium', 'chromium-browser', 'google-chrome'].map(onPath).find(Boolean) || ''

/** Installs Debian packages where that is possible; answers whether it worked. */
export function installDebian(...names) {
  if (process.getuid?.() !== 0 || !onPath('apt-get')) return false
  spawnSync('apt-get', ['update', '-qq'], { stdio: 'inherit' })
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  return spawnSync('apt-get', ['install', '-y', '-qq', ...names], { stdio: 'inherit', env }).status === 0
}

export function ensureChromium() {
  if (findChromium() || (installDebian('chromium') && findChromium())) return
  console.error('Chromium is missing. Install it, or name its program in CHROMIUM.')
  process.exit(1)
}
