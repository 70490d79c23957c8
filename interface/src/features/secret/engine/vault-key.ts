import { base64ToBytes, bytesToBase64 } from '@/lib/crypto/bytes'
import { secureRandomBytes } from '@/lib/crypto/random'
import type { VelmoDesktop } from '@/lib/desktop/bridge'
import { desktopBridge, isDesktopApp } from '@/lib/desktop/desktop'

// The key that seals the vault lies in the desktop app's key store, which the system protects. In a browser, and where
// that store refuses, it lies in the vault, wrapped by a key that the browser shows to no script. A vault without its
// key is lost, so nothing takes a key's place before it is certain that there is none.

type Bytes = Uint8Array<ArrayBuffer>
type KeyStore = VelmoDesktop['secretKey']
type Wrapped = { iv: Bytes; data: ArrayBuffer }

/** What the vault holds besides its records. */
export type KeyPlace = {
  read(name: string): Promise<unknown>
  write(records: Record<string, unknown>): Promise<void>
  holdsChats(): Promise<boolean>
  empty(): Promise<void>
}

export class VaultError extends Error {
  override name = 'VaultError'
}
const noKeychain = () => new VaultError('no_keychain')

const LENGTH = 32
const nameOf = (label: string) => `velmo.secret-vault.v1.${label.replace(/[^A-Za-z0-9._-]/g, '_')}`
const TRIAL = nameOf('trial')

const getFrom = (store: KeyStore, name: string) => store.get(name).catch(() => null)

/** True once the store has given back what it was given. */
async function keepIn(store: KeyStore, name: string, key: Uint8Array): Promise<boolean> {
  const text = bytesToBase64(key)
  return (await store.set(name, text).catch(() => false)) && (await getFrom(store, name)) === text
}

async function answers(store: KeyStore): Promise<boolean> {
  const works = await keepIn(store, TRIAL, secureRandomBytes(LENGTH))
  await store.remove(TRIAL).catch(() => {})
  return works
}

async function unwrap(place: KeyPlace): Promise<Bytes | null> {
  const wrapKey = (await place.read('wrapKey')) as CryptoKey | undefined
  const wrapped = (await place.read('wrapped')) as Wrapped | undefined
  if (!wrapKey || !wrapped) return null
  try {
    const name = 'AES-GCM'
    const key = new Uint8Array(await crypto.subtle.decrypt({ name, iv: wrapped.iv }, wrapKey, wrapped.data))
    return key.length === LENGTH ? key : null
  } catch (error) {
    // Any other failure may pass, and the key with it.
    if (error instanceof DOMException && error.name === 'OperationError') return null
    throw error
  }
}

async function wrap(place: KeyPlace, key: Bytes) {
  const name = 'AES-GCM'
  const wrapKey = await crypto.subtle.generateKey({ name, length: 256 }, false, ['encrypt', 'decrypt'])
  const iv = secureRandomBytes(12)
  const data = await crypto.subtle.encrypt({ name, iv }, wrapKey, key)
  await place.write({ wrapKey, wrapped: { iv, data } })
}

const dropWrapped = (place: KeyPlace) => place.write({ wrapKey: undefined, wrapped: undefined })

async function makeKey(place: KeyPlace, store: KeyStore | undefined, name: string): Promise<Bytes> {
  // What is left was sealed under a key that is gone.
  await place.empty()
  const key = secureRandomBytes(LENGTH)
  if (!store || !(await keepIn(store, name, key))) await wrap(place, key)
  return key
}

export async function openVaultKey(userId: string, place: KeyPlace): Promise<Bytes> {
  const store = desktopBridge().secretKey
  const name = nameOf(userId)
  const kept = store ? await getFrom(store, name) : null
  const sound = kept !== null && base64ToBytes(kept).length === LENGTH
  const wrapped = await unwrap(place)
  if (wrapped) {
    // An entry that makes no sense is somebody else's to judge.
    if (store && (kept === null || sound) && (await keepIn(store, name, wrapped))) await dropWrapped(place)
    return wrapped
  }
  if (sound) return base64ToBytes(kept)
  const desktop = Boolean(store) || isDesktopApp()
  if (desktop && (await place.holdsChats())) {
    if (!store || kept !== null || !(await answers(store)) || (await getFrom(store, name)) !== null)
      throw noKeychain()
    return makeKey(place, store, name)
  }
  return makeKey(place, kept === null ? store : undefined, name)
}

export const forgetVaultKey = async (userId: string) =>
  void (await desktopBridge()
    .secretKey?.remove(nameOf(userId))
    .catch(() => {}))
