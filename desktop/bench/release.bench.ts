// Packs releases as `npm run release` does, starts what was packed, and has an installed copy meet a newer version.
import assert from 'node:assert/strict'
import { spawnSync } from 'node:child_process'
import { generateKeyPairSync } from 'node:crypto'
import { cpSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join, relative } from 'node:path'
import { root } from '../../scripts/ensure.mjs'
import { buildStandIn } from '../build.mjs'
import { launch, until } from '../host/launch'
import { packersOwn, standInHosts, standInTools } from './packer-tools'

const built = join(root, 'build/release')
const packed = join(built, 'desktop')
const sizeOf = (path: string) => statSync(path).size / 1e6

const filesIn = (folder: string) =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter(entry => entry.isFile())
    .map(entry => relative(folder, join(entry.parentPath, entry.name)))
    .toSorted()

/** The packed files of a release, as an installed copy reads them from its feed. */
async function serveFeed() {
  const server = createServer(({ url = '' }, response) => {
    // The name is the run of word characters, dots and hyphens right after `/desktop/`, so a query
    // is cut off. Without a match it is empty, and reading the folder itself throws, which ends in
    // the 404 below.
    const [, name = ''] = /^\/desktop\/([\w.-]+)/.exec(url) ?? []
    try {
      response.end(readFileSync(join(packed, name)))
    } catch {
      response.writeHead(404).end()
    }
  })
  // Port 0 lets the system pick a free port, so the number can be read only once the server
  // listens.
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as AddressInfo
  return { url: `http://127.0.0.1:${port}`, close: () => server.close() }
}

/**
 * Packs 0.1.0 for macOS and Windows, sets up a copy of the Windows one and starts it once as a
 * smoke test. Then it packs 0.2.0 and times how long the installed copy takes to announce it. The
 * feed reads the packer's output folder on each request, so a new release is on offer as soon as
 * it is packed.
 */
export default async function measure() {
  const folder = mkdtempSync(join(tmpdir(), 'velmo-release-'))
  const load = packersOwn()
  const hosts = standInHosts(folder, load)
  // A key pair for this run alone: the packer gets the private half as a file and the public half
  // in the environment, so the two match.
  const { publicKey, privateKey } = generateKeyPairSync('ed25519', {
    publicKeyEncoding: { type: 'spki', format: 'der' },
    privateKeyEncoding: { type: 'pkcs8', format: 'pem' },
  })
  const key = join(folder, 'key.pem')
  writeFileSync(key, privateKey)
  const env = {
    ...process.env,
    ...standInTools(folder, load),
    NODE_ENV: '',
    VELMO_BACKEND_URL: 'https://velmo.example/sb',
    VELMO_BACKEND_KEY: 'key',
    VELMO_FILES_URL: 'https://files.velmo.example',
    VELMO_WEB_HOST: 'velmo.example',
    VELMO_UPDATE_KEY: publicKey.toString('base64'),
    VELMO_RELEASE_KEY: key,
  }
  // `spawnSync` blocks this whole process, the feed included, so a copy running meanwhile would
  // get no answer. The output is kept for the message of a failed assertion.
  const release = (version: string, ...options: string[]) => {
    const args = ['desktop/release/release.mjs', `-c.extraMetadata.version=${version}`, ...options]
    const { status, stdout, stderr } = spawnSync(process.execPath, args, { cwd: root, env, encoding: 'utf8' })
    assert.equal(status, 0, stdout + stderr)
  }
  const feed = await serveFeed()
  try {
    release('0.1.0', '--mac', 'zip', '-c.mac.forceCodeSigning=false', `-c.electronDist=${hosts.mac}`)
    const about = readFileSync(join(packed, 'mac/Velmo.app/Contents/Info.plist'), 'utf8')
    for (const key of ['velmo', 'NSMicrophoneUsageDescription', 'NSCameraUsageDescription'])
      assert.match(about, new RegExp(`>${key}<`))

    const forWindows = `-c.electronDist=${hosts.windows}`
    release('0.1.0', '--win', forWindows)
    const resources = join(packed, 'win-unpacked/resources')
    const installed = join(folder, 'installed')
    load('@electron/asar').extractAll(join(resources, 'app.asar'), join(installed, 'app'))
    // Compares names only: packing must neither lose nor add a file.
    assert.deepEqual(filesIn(join(installed, 'app')), filesIn(join(built, 'app')))
    const program = join(installed, 'program')
    // A copy outside the packer's output, so that packing 0.2.0 can't change what counts as
    // installed.
    cpSync(resources, program, { recursive: true })
    writeFileSync(join(program, 'Uninstall Velmo.exe'), '')
    // Measured before 0.2.0 is packed into the same output folder.
    const sizes = [
      { name: 'Installer for Windows', value: sizeOf(join(packed, 'Velmo-Setup-0.1.0.exe')), unit: 'MB' },
      { name: 'The packed app, without the host', value: sizeOf(join(resources, 'app.asar')), unit: 'MB' },
    ]

    await buildStandIn(join(installed, 'host'))
    const first = await launch(installed, { controlled: false, speed: 2, env: { VELMO_SMOKE: '1' } })
    assert.equal(await first.exit, 0, first.output())
    // The last part of the pattern wants at least one character after the opening quote, so a page
    // that loaded but shows no text fails.
    assert.match(first.output(), /ЗАГРУЗИЛОСЬ .*"root":true,"text":"[^"]/)

    release('0.2.0', '--win', forWindows)
    // The clock starts after packing, so the figure covers starting the copy and finding and
    // fetching the update, not building it.
    const start = Date.now()
    const shell = await launch(installed, {
      platform: 'win32',
      packaged: true,
      program,
      speed: 10,
      hosts: { 'velmo.example': feed.url },
    })
    // All messages are joined into one text, so the comparison below holds only if exactly one
    // dialog was shown; a second one would add a comma and its own words.
    const asked = () => shell.host(({ control }) => control.dialogs.map(({ message }) => message).join())
    // A timeout alone says little, so the shell's output becomes the message and the timeout its
    // cause.
    await until(async () => (await asked()) === 'A new version of Velmo is ready', 60_000).catch(error => {
      throw new Error(shell.output(), { cause: error })
    })
    const update = { name: 'An installed copy has the next version', value: Date.now() - start, unit: 'ms' }
    await shell.quit()
    return [...sizes, update]
  } finally {
    feed.close()
    // Retries give files that a process just ended may still hold time to be let go.
    rmSync(folder, { recursive: true, force: true, maxRetries: 20 })
  }
}
