// What the commands need before they can run: plain Node, since no package may be there yet.
import { execFileSync, spawnSync } from 'node:child_process'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:net'
import { fileURLToPath } from 'node:url'

export const root = fileURLToPath(new URL('..', import.meta.url))
const installed = `${root}node_modules/.velmo-lock`

/**
 * Ends the command with a sentence that says the remedy.
 * @returns {never}
 */
export function stop(why) {
  console.error(why)
  process.exit(1)
}

// Run by Node itself: on Windows `npx` and the like are scripts that only a shell starts.
const TOOLS = {
  biome: 'node_modules/@biomejs/biome/bin/biome',
  tsc: 'node_modules/typescript/bin/tsc',
  vite: 'node_modules/vite/bin/vite.js',
  vitest: 'node_modules/vitest/vitest.mjs',
}

/** Runs a package's program, or a script of the project, with its output shown. */
export const runTool = (name, args, options = {}) =>
  spawnSync(process.execPath, [`${root}${TOOLS[name] ?? name}`, ...args], {
    cwd: root,
    stdio: 'inherit',
    ...options,
  })

/** The same, and ends the process with its code when it fails. */
export function run(name, args = [], options = {}) {
  const { status } = runTool(name, args, options)
  if (status !== 0) process.exit(status || 1)
}

/** Builds the interface, or with `--mode online` the one for the server. */
export function build(...options) {
  console.log('Building the interface …')
  // Whoever loads modules by Vite has "development" here, and with it the views' slow version.
  run('vite', ['build', '--logLevel', 'warn', ...options], {
    env: { ...process.env, NODE_ENV: 'production' },
  })
}

/** Whether this version is in a range of package.json, such as "^20.19.0 || >=22.12.0". */
export function fitsNode(ranges, version) {
  const [major, minor] = version.split('.').map(Number)
  return ranges.split(' || ').some(range => {
    const [least, leastMinor] = range.match(/\d+/g).map(Number)
    return major === least ? minor >= leastMinor : major > least && range.startsWith('>=')
  })
}

/** By itself npm asks for minutes before it gives up on a missing network. */
export const patience = '--prefer-offline --fetch-retry-mintimeout=1000 --fetch-retry-maxtimeout=5000'

/** Installs the packages where they are missing or older than the lock file. */
export function ensurePackages() {
  const { engines, dependencies, devDependencies } = JSON.parse(readFileSync(`${root}package.json`, 'utf8'))
  const own = process.versions.node
  if (!fitsNode(engines.node, own))
    stop(`This is Node.js ${own}, and Velmo needs ${engines.node}. Install one of those from nodejs.org.`)
  const lock = readFileSync(`${root}package-lock.json`, 'utf8')
  if (existsSync(installed) && readFileSync(installed, 'utf8') === lock) return
  console.log('Installing the packages …')
  const listed = JSON.parse(lock).packages['']
  const same = (one, other) => JSON.stringify(one) === JSON.stringify(other)
  const fits = same(listed.dependencies, dependencies) && same(listed.devDependencies, devDependencies)
  const how = fits ? 'ci' : 'install --no-save'
  const { status } = spawnSync(`npm ${how} --no-audit --no-fund --loglevel=error ${patience}`, {
    cwd: root,
    stdio: 'inherit',
    shell: true,
    // The desktop host's program is fetched by `npm run desktop` alone.
    env: { ...process.env, ELECTRON_SKIP_BINARY_DOWNLOAD: '1' },
  })
  if (status !== 0)
    stop('The packages could not be installed. Check the connection to the npm registry and try again.')
  writeFileSync(installed, lock)
}

/** Asked before anything is built or wiped: that would be under the Velmo that runs there. */
export const ensurePort = (port, host = '127.0.0.1') =>
  new Promise(free => {
    const probe = createServer()
      .once('error', () =>
        stop(`Port ${port} is taken. Set the variable PORT to another one, such as ${port + 10}.`),
      )
      .listen(port, host, () => probe.close(() => free()))
  })

export function ensureUnix() {
  if (process.platform === 'win32')
    stop(
      'The server and the tests run on macOS, Linux and WSL. On Windows itself `npm start` opens the demo.',
    )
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
  console.log(`Installing ${names.join(' and ')} …`)
  spawnSync('apt-get', ['update', '-qq'], { stdio: 'inherit' })
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  return spawnSync('apt-get', ['install', '-y', '-qq', ...names], { stdio: 'inherit', env }).status === 0
}

export function ensureChromium() {
  if (findChromium() || (installDebian('chromium') && findChromium())) return
  stop('Chromium is missing. Install it, or name its program in CHROMIUM.')
}
