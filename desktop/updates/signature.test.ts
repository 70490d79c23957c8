/*
 * Signs and verifies with a key pair made for this run, so no stored key is needed. `load`
 * evaluates the signature module anew around a given public key, and each test works with the copy
 * it gets.
 */
import { generateKeyPairSync, sign as signBytes } from 'node:crypto'
import { expect, test, vi } from 'vitest'

const { publicKey, privateKey } = generateKeyPairSync('ed25519', {
  publicKeyEncoding: { type: 'spki', format: 'der' },
  privateKeyEncoding: { type: 'pkcs8', format: 'pem' },
})
const spki = publicKey.toString('base64')
/**
 * 64 bytes in Base64 take 86 characters and two of padding.
 */
const sha512 = 'h'.repeat(86).concat('==')

async function load(key: string) {
  // The module reads the key once, while loading, so a cached copy would keep the earlier one.
  vi.resetModules()
  vi.stubEnv('VELMO_UPDATE_KEY', key)
  return import('./signature')
}

test('only the signature of this very version and file passes', async () => {
  const { sign, verify } = await load(spki)
  const signature = sign('1.2.0', sha512, privateKey)
  const bytes = Buffer.from(signature, 'base64')
  // The same fields with other line ends: a well-formed signature, but over different bytes.
  const windowsLines = Buffer.from(['velmo-desktop-update', '1.2.0', sha512, ''].join('\r\n'))
  const cases: [string, boolean][] = [
    [signature, true],
    [` ${signature}\r\n`, true],
    [sign('1.1.0', sha512, privateKey), false],
    [sign('1.2.0', sha512.replace('h', 'H'), privateKey), false],
    [signBytes(null, windowsLines, privateKey).toString('base64'), false],
    [bytes.subarray(1).toString('base64'), false],
    [Buffer.concat([bytes, bytes.subarray(0, 1)]).toString('base64'), false],
    ['', false],
  ]
  expect(cases.map(([text]) => verify('1.2.0', sha512, text))).toEqual(cases.map(([, valid]) => valid))
})

test('a build without a public key accepts nothing', async () => {
  const { sign, verify } = await load('')
  expect(verify('1.2.0', sha512, sign('1.2.0', sha512, privateKey))).toBe(false)
})
