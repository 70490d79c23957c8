// npm run release            packs Velmo for Windows, on a Mac for both systems; also takes options of the packer
// npm run release -- --keys  makes the keys that sign the installers for Windows
import { generateKeyPairSync } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { build, ensurePackages, root, stop } from '../../scripts/ensure.mjs'
import { ensurePacker, withPacker } from './packer.mjs'

const NEEDED = {
  VELMO_BACKEND_URL: 'the address of the backend, without which the app holds the demo',
  VELMO_BACKEND_KEY: 'the key that the backend knows the interface by',
  VELMO_FILES_URL: 'the address of the file service',
  VELMO_WEB_HOST: 'the host on which the app looks for new versions, under /desktop/',
  VELMO_UPDATE_KEY: 'the public key that new versions are checked with: `npm run release -- --keys` makes it',
  VELMO_RELEASE_KEY: 'the file with its private half',
}

const built = join(root, 'build/release')
const app = join(built, 'app')
const packed = join(built, 'desktop')

const wishes = process.argv.slice(2)
if (wishes.includes('--keys')) makeKeys()
else await release()

function makeKeys() {
  const file = join(homedir(), 'velmo-release-key.pem')
  if (existsSync(file)) stop(`${file} is there already. Installed copies trust its other half alone.`)
  const { publicKey, privateKey } = generateKeyPairSync('ed25519', {
    publicKeyEncoding: { type: 'spki', format: 'der' },
    privateKeyEncoding: { type: 'pkcs8', format: 'pem' },
  })
  writeFileSync(file, privateKey, { mode: 0o600, flag: 'wx' })
  console.log(`VELMO_UPDATE_KEY=${publicKey.toString('base64')}\nVELMO_RELEASE_KEY=${file}`)
  console.log('Keep the file safe: without it no installed copy takes another version.')
}

async function release() {
  ensurePackages()
  const { loadEnv, runnerImport } = await import('vite')
  // The build reads these files too.
  Object.assign(process.env, loadEnv('production', root, 'VELMO_'))
  const missing = Object.entries(NEEDED).filter(([name]) => !process.env[name])
  if (missing.length)
    stop(['A release needs these variables:', ...missing.map(each => each.join(': '))].join('\n  '))

  const { module } = await runnerImport(join(root, 'desktop/updates/signature.ts'), {
    configFile: false,
    envPrefix: 'VELMO_',
    root,
    logLevel: 'error',
  })
  const key = readKey(module)

  ensurePacker()
  rmSync(built, { recursive: true, force: true })
  build('--outDir', join(app, 'web'))
  const { buildShell } = await import('../build.mjs')
  await buildShell(app)
  pack()
  await signInstaller(module, key)
  const files = readdirSync(packed).filter(name => /^(Velmo-|latest)/.test(name))
  console.log(`\nPacked into ${packed}: ${files.join(', ')}`)
  // Installed copies ask for the others as soon as they have read these.
  console.log(`Serve them under https://${process.env.VELMO_WEB_HOST}/desktop/, the .yml files last.`)
}

/** The private key, once it fits the one that the app is built with. */
function readKey({ sign, verify }) {
  const { VELMO_RELEASE_KEY: file } = process.env
  if (!existsSync(file)) stop(`There is no file ${file}. Set VELMO_RELEASE_KEY to the one with your key.`)
  const key = readFileSync(file, 'utf8')
  try {
    if (verify('', '', sign('', '', key))) return key
  } catch {
    // One of them is no key at all.
  }
  return stop(
    'VELMO_RELEASE_KEY and VELMO_UPDATE_KEY are no pair: installed copies would refuse this version.',
  )
}

function pack() {
  const systems = process.platform === 'darwin' ? ['--mac', '--win'] : ['--win']
  const options = wishes.some(wish => /^--(mac|win)/.test(wish)) ? wishes : [...systems, ...wishes]
  const quoted = options.map(option => `"${option}"`).join(' ')
  console.log('Packing …')
  const { status } = withPacker(
    `electron-builder ${quoted} --publish never --config desktop/release/settings.mjs`,
  )
  if (status !== 0) stop('Nothing was packed: the reason stands above.')
}

/** Signs the installer that the feed names, and under the version that it names. */
async function signInstaller({ fileSha512, sign }, key) {
  const feed = join(packed, 'latest.yml')
  if (!existsSync(feed)) return
  const [, version] = /^version: (.+)$/m.exec(readFileSync(feed, 'utf8'))
  const installer = join(packed, `Velmo-Setup-${version}.exe`)
  writeFileSync(`${installer}.sig`, sign(version, await fileSha512(installer), key))
}
