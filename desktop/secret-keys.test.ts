import { spawn } from 'node:child_process'
import { mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { bundle } from './build.mjs'
import { standIn } from './host/electron'
import { options } from './host/options'
import { createSecretKeys } from './secret-keys'

const folder = mkdtempSync(join(tmpdir(), 'velmo-keys-'))
afterAll(() => rmSync(folder, { recursive: true }))

const NAME = 'velmo.secret-vault.v1.'
/**
 * 43 letters and `=` have the form of 32 bytes in base64, which is all the store checks.
 */
const value = (letter: string) => `${letter.repeat(43)}=`

/**
 * A profile for each name keeps entries of one test out of another. The keystore is set again here
 * because an earlier test may have changed or removed it.
 */
function openStore(name: string) {
  const profile = join(folder, name)
  const file = join(profile, 'secret-keys.json')
  mkdirSync(profile, { recursive: true })
  options.keystore = 'this computer'
  const app = { getPath: () => profile }
  const host = { app, safeStorage: standIn.safeStorage } as never
  return { file, keys: createSecretKeys({ host }) }
}

test('what is set is got back, by its own name alone, and never lies in the clear', async () => {
  const { file, keys } = openStore('plain')
  // Both calls start before either ends. Did they not take turns, both could read the empty file
  // and the later write would drop the other's entry.
  const stored = await Promise.all(['anna', 'boris'].map((who, i) => keys.set(NAME + who, value('ab'[i]!))))
  expect(stored).toEqual([true, true])
  await keys.remove(`${NAME}boris`)
  expect([await keys.get(`${NAME}anna`), await keys.get(`${NAME}boris`)]).toEqual([value('a'), null])
  expect(readFileSync(file, 'utf8')).not.toContain('aaaa')
  // The mask leaves out the bits for the file's type. The mode is given to the `.new` file when it
  // is opened, and the rename carries it over.
  expect(statSync(file).mode & 0o777).toBe(0o600)
})

test('names and values of another form are refused', async () => {
  const { keys } = openStore('forms')
  // In order: no prefix, nothing after the prefix, a space, 81 characters where 80 are allowed,
  // and a prefix that doesn't stand at the start.
  const names = ['anna', NAME, `${NAME}a b`, NAME + 'x'.repeat(81), `x${NAME}anna`]
  // In order: 44 letters without the closing `=`, a character from the URL form of base64, an
  // empty text, and `undefined`, which is checked as the word "undefined".
  const values = ['a'.repeat(44), `${'-'.repeat(43)}=`, '', undefined]
  const answers = [
    ...names.map(name => keys.set(name, value('a'))),
    ...values.map(odd => keys.set(`${NAME}anna`, odd)),
  ]
  // The set folds the nine answers into one member; a single `true` would add a second.
  expect(new Set(await Promise.all(answers))).toEqual(new Set([false]))
})

test('without the system’s protection nothing is kept, but an entry can be removed', async () => {
  const { file, keys } = openStore('unprotected')
  await keys.set(`${NAME}anna`, value('a'))
  options.keystore = undefined
  expect([await keys.get(`${NAME}anna`), await keys.set(`${NAME}anna`, value('b'))]).toEqual([null, false])
  // Removing decrypts nothing and so doesn't ask whether encryption is available. The entry set
  // earlier shows that something really goes.
  await keys.remove(`${NAME}anna`)
  expect(readFileSync(file, 'utf8')).toBe('{}')
})

test('keys of another computer are no keys', async () => {
  const { keys } = openStore('moved')
  await keys.set(`${NAME}anna`, value('a'))
  options.keystore = 'another computer'
  // Whether decryption fails or gives text of another form, the answer is the same `null`.
  expect(await keys.get(`${NAME}anna`)).toBeNull()
})

test('a key sealed under the system’s old key is sealed anew', async () => {
  const { file, keys } = openStore('rotated')
  await keys.set(`${NAME}anna`, value('a'))
  const before = readFileSync(file, 'utf8')
  const decrypt = vi.spyOn(standIn.safeStorage, 'decryptStringAsync')
  decrypt.mockResolvedValueOnce({ result: value('a'), shouldReEncrypt: true })
  expect(await keys.get(`${NAME}anna`)).toBe(value('a'))
  expect(readFileSync(file, 'utf8')).not.toBe(before)
  expect(await keys.get(`${NAME}anna`)).toBe(value('a'))
})

test('a store that can’t be read is left alone; one that is no store is begun anew', async () => {
  const locked = openStore('locked')
  // A folder in the file's place makes reading fail with something other than "not found", the one
  // error that counts as an empty store.
  mkdirSync(locked.file)
  expect(await locked.keys.set(`${NAME}anna`, value('a'))).toBe(false)
  await locked.keys.remove(`${NAME}anna`)
  expect(statSync(locked.file).isDirectory()).toBe(true)

  const broken = openStore('broken')
  // JSON cut off in the middle can be read but not parsed, so the store starts from no entries and
  // the next `set` replaces the file.
  writeFileSync(broken.file, '{"velmo')
  expect(await broken.keys.set(`${NAME}anna`, value('a'))).toBe(true)
  expect(await broken.keys.get(`${NAME}anna`)).toBe(value('a'))
})

/** Writes one account's key without end; it is killed in the middle. */
const WRITER = `
  const { createSecretKeys } = require('../secret-keys.cjs')
  const safeStorage = {
    isAsyncEncryptionAvailable: async () => true,
    encryptStringAsync: async text => Buffer.from(text.repeat(500)),
  }
  const keys = createSecretKeys({ host: { app: { getPath: () => __dirname }, safeStorage } })
  async function write() {
    for (let i = 0; ; i++) {
      await keys.set('${NAME}writer', i.toString().padStart(43, '0') + '=')
      process.stdout.write('.')
    }
  }
  write()
`

test('a shell killed in the middle of a write loses no other account’s key', async () => {
  // These values are not encrypted: they are only compared, never opened.
  const others = Object.fromEntries(['anna', 'boris'].map(who => [NAME + who, value('x')]))
  // The writers run in plain Node and load the store from the folder above their profile, so the
  // bundle must be there before the first one starts.
  await bundle('secret-keys.ts', folder, 'secret-keys.cjs')

  async function killWriters(profile: string) {
    mkdirSync(profile)
    writeFileSync(join(profile, 'writer.cjs'), WRITER)
    const file = join(profile, 'secret-keys.json')
    writeFileSync(file, JSON.stringify(others))
    // The file is carried from one kill to the next, so each new writer also meets whatever the
    // last one left behind, such as a half-written `.new`.
    for (let kills = 0; kills < 5; kills += 1) {
      const writer = spawn(process.execPath, [join(profile, 'writer.cjs')])
      const end = new Promise(resolve => writer.on('exit', resolve))
      // The first dot means that one write is complete. The random wait of up to 300 ms then lets
      // the kill fall on different steps of a later write.
      writer.stdout.once('data', () => setTimeout(() => writer.kill('SIGKILL'), Math.random() * 300))
      await end
      // Parsing fails on a torn file. The match allows the writer's own entry beside the others.
      expect(JSON.parse(readFileSync(file, 'utf8'))).toMatchObject(others)
    }
  }
  // Four profiles with five kills each give 20 tries; separate profiles keep the writers off each
  // other's files.
  await Promise.all([1, 2, 3, 4].map(n => killWriters(join(folder, `killed-${n}`))))
})
