import { base64ToBytes, bytesToBase64 } from '@/lib/crypto/bytes'
import { secureRandomBytes } from '@/lib/crypto/random'
import { seal, sealingKey, unseal } from '@/lib/crypto/seal'
import { desktopBridge } from '@/lib/desktop/desktop'
import { openDatabase } from './database'
import { storage } from './storage'

// What the sign-in keeps, in three tiers. The secret one holds credentials: the desktop app seals them with a key that
// the system protects, a browser page has no such place. A key of the storage belongs to one tier for good.

const KEY_NAME = 'velmo.secret-vault.v1.secure-store'
const KEY_LENGTH = 32

type Sealed = Uint8Array<ArrayBuffer>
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

/** Throws when the protected store doesn't answer. */
async function getSecret(name: string): Promise<string | null> {
  const key = await vaultKey()
  if (!key) return storage.get(name)
  const sealed = must(await run<Sealed | undefined>('readonly', records => records.get(name)))
  const content = sealed && (await unseal(key, sealed))
  if (content) return new TextDecoder().decode(content)
  const older = storage.get(name)
  if (older !== null) await setSecret(name, older)
  return older
}

async function setSecret(name: string, text: string): Promise<boolean> {
  const key = await vaultKey().catch(() => undefined)
  if (key === undefined) return false
  if (!key) return storage.set(name, text)
  const sealed = await seal(key, new TextEncoder().encode(text))
  if ((await run('readwrite', records => records.put(sealed, name))) === null) return false
  storage.remove(name)
  return true
}

const get = async (name: string) => storage.get(name)
const set = async (name: string, text: string) => storage.set(name, text)

export const secure = {
  get,
  set,
  getSecret,
  setSecret,
  /** For what the app must be able to read whenever it runs. */
  getReachable: get,
  setReachable: set,
  /** From every tier. */
  async remove(name: string) {
    storage.remove(name)
    if (desktopBridge().secretKey) await run('readwrite', records => records.delete(name))
  },
}
