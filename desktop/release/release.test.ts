/*
 * Checks that the packer's settings agree with what the shell looks for at run time, and that the
 * release script ends with status 1 when a setting is missing or a key doesn't fit. The first test
 * imports the settings and feeds their values to the shell's own functions. The second runs the
 * script as a process of its own for each row, in a complete environment with one entry spoilt.
 * Both put their files into one temporary folder, which is removed at the end.
 */
import { spawnSync } from 'node:child_process'
import { generateKeyPairSync } from 'node:crypto'
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { config } from '@/lib/config'
import { root } from '../../scripts/ensure.mjs'
import { deepLinkPath } from '../addresses'
import { openShell } from '../test-shell'
import { UPDATE_FEED } from '../updates/feed'
import { updatesItself } from '../updates/updates'

const folder = mkdtempSync(join(tmpdir(), 'velmo-release-'))
afterAll(() => rmSync(folder, { recursive: true }))

test('what is packed is what an installed copy looks for', async () => {
  // The settings read the variable while they are being loaded, so the stub has to stand before
  // the import; a static import would come too early.
  vi.stubEnv('VELMO_WEB_HOST', config.webHost)
  const { default: settings } = await import('./settings.mjs')
  vi.unstubAllEnvs()
  const { productName, publish, protocols, win, mac, nsis } = settings
  expect(publish.url).toBe(UPDATE_FEED)

  const shell = openShell('win32')
  const app = { ...shell.host.app, getPath: () => join(folder, `${productName}.exe`) }
  // The packer names it so.
  writeFileSync(join(folder, `Uninstall ${productName}.exe`), '')
  expect(updatesItself({ ...shell, host: { ...shell.host, app } })).toBe(true)

  const [scheme] = protocols.schemes
  expect(deepLinkPath(`${scheme}://u/ann`)).toBe('/u/ann')
  expect(readFileSync(join(root, nsis.include), 'utf8')).toContain(`"Software\\Classes\\${scheme}"`)
  const files = [win.icon, mac.icon, mac.entitlements, mac.entitlementsInherit]
  // Comparing the list of missing files, not a boolean, makes a failure name them.
  expect(files.filter(file => !existsSync(join(root, file)))).toEqual([])
})

function keys(name: string) {
  const { publicKey, privateKey } = generateKeyPairSync('ed25519', {
    publicKeyEncoding: { type: 'spki', format: 'der' },
    privateKeyEncoding: { type: 'pkcs8', format: 'pem' },
  })
  // The public half goes into the environment as text, the private half only as a path. Each call
  // makes a new pair, so keys of two calls never match.
  const file = join(folder, name)
  writeFileSync(file, privateKey)
  return { VELMO_UPDATE_KEY: publicKey.toString('base64'), VELMO_RELEASE_KEY: file }
}
const { VELMO_RELEASE_KEY: another } = keys('another.pem')

test.each([
  { without: 'the feed’s host', env: { VELMO_WEB_HOST: '' }, says: /VELMO_WEB_HOST: the host/ },
  { without: 'a backend', env: { VELMO_BACKEND_URL: '' }, says: /VELMO_BACKEND_URL: the address/ },
  { without: 'its private key', env: { VELMO_RELEASE_KEY: 'gone.pem' }, says: /no file gone\.pem/ },
  { without: 'the other half of its key', env: { VELMO_RELEASE_KEY: another }, says: /are no pair/ },
  { without: 'a readable key', env: { VELMO_UPDATE_KEY: 'x' }, says: /are no pair/ },
])('nothing is packed without $without', ({ env, says }) => {
  const address = 'https://velmo.example'
  const whole = { VELMO_BACKEND_URL: address, VELMO_BACKEND_KEY: 'key', VELMO_FILES_URL: address }
  // Later spreads win: the row's `env` comes last and replaces just its own entry. After a timeout
  // `status` is null, so a script that hangs fails the test too.
  const { status, stderr } = spawnSync(process.execPath, ['desktop/release/release.mjs'], {
    cwd: root,
    encoding: 'utf8',
    timeout: 20_000,
    env: { ...process.env, ...whole, VELMO_WEB_HOST: 'velmo.example', ...keys('own.pem'), ...env },
  })
  expect(stderr).toMatch(says)
  expect(status).toBe(1)
})
