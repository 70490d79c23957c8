import { base64ToBytes, bytesToBase64 } from '@/lib/crypto/bytes'
import { secureRandomBytes } from '@/lib/crypto/random'
import { seal, sealingKey, unseal } from '@/lib/crypto/seal'
import { desktopBridge } from '@/lib/desktop/desktop'
import { type Database, openDatabase } from './database'
import { storage } from './storage'

// What the sign-in keeps, in tiers. The secret one holds credentials: the desktop app seals them with a key that the
// system protects, a browser page has no such place. The sealed one holds keys of our own, which never lie in the clear.
// A key of the storage belongs to one tier for good.

const KEY_NAME = 'velmo.secret-vault.v1.secure-store'
const KEY_LENGTH = 32

type Sealed = Uint8Array<ArrayBuffer>
type Vault = { key: CryptoKey; run: Database }
const run = openDatabase('velmo-secure', 'records')

/** It may well hold something: nothing must be written in its place. */
const unreadable = () => new Error('The protected store does not answer')

const must = <T>(answer: T | null): T => {
  if (answer === null) throw unreadable()
  return answer
}

let known: CryptoKey | null = null

/** Null: this page has no protected store, or one that takes nothing. */
async function openKey(): Promise<CryptoKey | null> {
  if (known) return known
  const store = desktopBridge().secretKey
  if (!store) return null
  let bytes = await store.get(KEY_NAME).then(text => text && base64ToBytes(text))
  if (!bytes) {
    // Without its key nobody could read them ever again.
    if (must(await run('readonly', records => records.count()))) throw unreadable()
    bytes = secureRandomBytes(KEY_LENGTH)
    if (!(await store.set(KEY_NAME, bytesToBase64(bytes)))) return null
  }
  known = await sealingKey(bytes)
  return known
}

let opening: Promise<CryptoKey | null> | null = null

/** Asked for twice at once, it is made once. */
function vaultKey() {
  opening ??= openKey().finally(() => {
    opening = null
  })
  return opening
}

const systemVault = async (): Promise<Vault | null> => {
  const key = await vaultKey()
  return key && { key, run }
}

const PAGE_KEY = 'key'
const runOnPage = openDatabase('velmo-sealed', 'records')

/** Sealed with a key that the browser keeps and shows to no script. */
async function pageVault(): Promise<Vault> {
  const read = () => runOnPage<CryptoKey | undefined>('readonly', records => records.get(PAGE_KEY))
  let key = must(await read())
  if (!key) {
    const made = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, [
      'encrypt',
      'decrypt',
    ])
    // Another tab may have been first: its key stays.
    await runOnPage('readwrite', records => records.add(made, PAGE_KEY))
    key = must(await read())
  }
  if (!key) throw unreadable()
  return { key, run: runOnPage }
}

const anyVault = async () => (await systemVault()) ?? pageVault()

async function read(vault: Vault | null, name: string): Promise<string | null> {
  if (!vault) return storage.get(name)
  const sealed = must(await vault.run<Sealed | undefined>('readonly', records => records.get(name)))
  const content = sealed && (await unseal(vault.key, sealed))
  if (content) return new TextDecoder().decode(content)
  const older = storage.get(name)
  if (older !== null) await write(vault, name, older)
  return older
}

async function write(vault: Vault | null, name: string, text: string): Promise<boolean> {
  if (!vault) return storage.set(name, text)
  const sealed = await seal(vault.key, new TextEncoder().encode(text))
  if ((await vault.run('readwrite', records => records.put(sealed, name))) === null) return false
  storage.remove(name)
  return true
}

const get = async (name: string) => storage.get(name)
const set = async (name: string, text: string) => storage.set(name, text)

export const secure = {
  get,
  set,
  /** Throws when the protected store doesn't answer. */
  getSecret: async (name: string) => read(await systemVault(), name),
  setSecret: (name: string, text: string) =>
    systemVault().then(
      vault => write(vault, name, text),
      () => false,
    ),
  /** Throws when no store answers; nothing may take the place of what it holds. */
  getSealed: async (name: string) => read(await anyVault(), name),
  setSealed: (name: string, text: string) =>
    anyVault().then(
      vault => write(vault, name, text),
      () => false,
    ),
  async removeSealed(name: string) {
    storage.remove(name)
    const { run } = await anyVault()
    await run('readwrite', records => records.delete(name))
  },
  /** For what the app must be able to read whenever it runs. */
  getReachable: get,
  setReachable: set,
  /** From every tier. False: the protected store doesn't answer, and may still hold it. */
  async remove(name: string): Promise<boolean> {
    storage.remove(name)
    return !desktopBridge().secretKey || (await run('readwrite', records => records.delete(name))) !== null
  },
}
