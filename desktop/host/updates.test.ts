/*
 * Runs the built shell against a local update feed and checks which downloaded installers it keeps
 * and when it offers a restart. The server answers from the shared release variable, so a test
 * changes what is on offer by assigning to it. The Windows cases share one shell and one cache
 * folder, both prepared before the first of them, and therefore run in order. The macOS test
 * launches a second shell of its own, with the system's updater played through control and
 * autoUpdater.
 */
import { createHash, generateKeyPairSync, randomBytes } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { sign } from '../updates/signature'
import { prepare, until } from './launch'

/**
 * The pair is made anew for each run: the public half is built into the shell as VELMO_UPDATE_KEY,
 * the private half signs below.
 */
const { publicKey, privateKey } = generateKeyPairSync('ed25519', {
  publicKeyEncoding: { type: 'spki', format: 'der' },
  privateKeyEncoding: { type: 'pkcs8', format: 'pem' },
})
const hash = (data: Buffer) => createHash('sha512').update(data).digest('base64')

const genuine = randomBytes(50_000)
const changed = Buffer.from(genuine)
// Flips a single bit, so the length stays 50,000 bytes and only the hash differs.
changed[1000]! ^= 1
/**
 * Covers the version together with the hash, so the same bytes offered as 1.2.0 don't match it.
 */
const signature = sign('1.1.0', hash(genuine), privateKey)

type Release = { version: string; installer: Buffer; signature?: string }
/**
 * Starts at 0.0.0, so that the check at launch has nothing newer to find.
 */
let release: Release = { version: '0.0.0', installer: genuine }

/** The feed's own hashes always fit: whoever can write installers there can write hashes too. */
const server = createServer(({ url = '' }, response) => {
  // This signature hides the outer one of the same name: a release without its own gets a 404 for
  // the .sig file.
  const { version, installer, signature } = release
  const name = `Velmo-Setup-${version}.exe`
  const file = `url: ${name}\n    sha512: ${hash(installer)}\n    size: ${installer.length}`
  // The macOS feed offers 1.1.0 whatever release holds. Matching by the start of the address lets
  // a query follow the name.
  if (url.startsWith('/desktop/latest-mac.yml'))
    response.end(`version: 1.1.0\npath: Velmo.zip\nsha512: ${hash(genuine)}\n`)
  else if (url === '/desktop/Velmo.zip') response.end(genuine)
  else if (url.startsWith('/desktop/latest.yml'))
    response.end(`version: ${version}\nfiles:\n  - ${file}\npath: ${name}\nsha512: ${hash(installer)}\n`)
  else if (url === `/desktop/${name}`) response.end(installer)
  else if (url === `/desktop/${name}.sig` && signature) response.end(signature)
  else response.writeHead(404).end()
})

let built: Awaited<ReturnType<typeof prepare>>
let hosts: Record<string, string>
let shell: Awaited<ReturnType<typeof built.launch>>

beforeAll(async () => {
  const key = publicKey.toString('base64')
  built = await prepare({ 'index.html': 'Velmo' }, { VELMO_UPDATE_KEY: key })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as AddressInfo
  const program = join(built.folder, 'program')
  mkdirSync(program)
  writeFileSync(join(program, 'Uninstall Velmo.exe'), '')
  writeFileSync(
    join(program, 'app-update.yml'),
    'provider: generic\nurl: https://velmo.example/desktop/\nupdaterCacheDirName: velmo\npublisherName: [Velmo]\n',
  )
  // What an earlier run downloaded, under the name and with the hash of the release that comes first.
  const pending = join(built.folder, 'cache/velmo/pending')
  const fileName = 'Velmo-Setup-1.1.0.exe'
  mkdirSync(pending, { recursive: true })
  writeFileSync(join(pending, fileName), genuine)
  writeFileSync(join(pending, 'update-info.json'), JSON.stringify({ fileName, sha512: hash(genuine) }))
  hosts = { 'velmo.example': `http://127.0.0.1:${port}` }
  shell = await built.launch({ platform: 'win32', packaged: true, program, speed: 10, hosts })
  // The first check finds nothing new.
  await until(() => shell.host(({ app }) => app.listenerCount('browser-window-focus') > 0))
})
afterAll(async () => {
  // The shell goes first, so that it doesn't lose its feed while still running.
  await shell.quit()
  server.close()
  built.remove()
})

test.each([
  {
    name: 'an installer without a signature, which an earlier run left in the cache,',
    offered: { version: '1.1.0', installer: genuine },
    told: /нет подписи \(404\)/,
    kept: [],
  },
  {
    name: 'an installer with one byte changed',
    offered: { version: '1.1.0', installer: changed, signature },
    told: /подпись не сходится/,
    kept: [],
  },
  {
    name: 'an older installer under a new number',
    offered: { version: '1.2.0', installer: genuine, signature },
    told: /подпись не сходится/,
    kept: [],
  },
  {
    name: 'a genuine installer',
    offered: { version: '1.1.0', installer: genuine, signature },
    told: /A new version of Velmo is ready/,
    kept: ['Velmo-Setup-1.1.0.exe'],
  },
])('$name is kept: $kept', async ({ offered, told, kept }) => {
  // Has to be set before the shell is made to check again, as the server reads it at each request.
  release = offered
  // Two cases expect the same refusal, so output from before this point must not count.
  const before = shell.output().length
  const comeBackAfterAWhile = () =>
    shell.host(({ app }) => {
      // This function runs inside the host, which receives it as text, so it can't use variables
      // of the test. Each call wraps the clock left by the one before, and the jumps add up: three
      // calls put it 93 minutes ahead.
      const { now } = Date
      Date.now = () => now() + 31 * 60_000
      app.emit('browser-window-focus', {}, null)
    })
  const hasTold = async () => {
    const dialogs = await shell.host(({ control }) => control.dialogs.map(({ message }) => message))
    // A refusal may be in the output and an offer in a dialog, so both are searched as one text.
    return told.test(shell.output().slice(before) + dialogs)
  }
  // Whoever comes back while the check before is still ending starts none.
  await until(async () => {
    await comeBackAfterAWhile()
    return until(hasTold, 5_000)
  })
  const pending = join(built.folder, 'cache/velmo/pending')
  const files = () => (existsSync(pending) ? readdirSync(pending) : [])
  // On a busy machine another check may still be fetching the same one.
  await expect.poll(() => files().filter(name => name.endsWith('.exe'))).toEqual(kept)
})

test('on macOS nobody is asked to restart before the host has the update, nor during a call', async () => {
  const program = join(built.folder, 'program')
  // The first shell is still running, so this one gets a configuration folder of its own.
  const env = { XDG_CONFIG_HOME: join(built.folder, 'mac') }
  const mac = await built.launch({ platform: 'darwin', packaged: true, program, speed: 10, hosts, env })
  const seen = () => mac.host(({ control }) => [control.dialogs.length, control.installs])
  const hostHasIt = () => mac.host(({ autoUpdater }) => void autoUpdater.emit('update-downloaded'))
  const call = (on: boolean) => mac.page(`velmoDesktop.setInCall(${on})`)
  try {
    await mac.host(({ control, autoUpdater }) => {
      // Stands for a person who picks the first button whenever asked.
      control.answer = () => 0
      // Leaves a mark that the test can wait for; the badge merely serves as a place to put it.
      autoUpdater.checkForUpdates = () => {
        control.badge = 'fetching'
      }
    })
    await until(() => mac.host(({ control }) => control.badge === 'fetching'))
    expect(await seen()).toEqual([0, 0])
    await call(true)
    await hostHasIt()
    // The update has arrived by now, so the call alone is what holds the question back.
    expect(await seen()).toEqual([0, 0])
    await call(false)
    // One question and one install. The pair is compared as text because two arrays are not equal
    // by ===.
    await until(async () => String(await seen()) === '1,1')
  } finally {
    await mac.quit()
  }
})
