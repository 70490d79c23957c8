import type { BackendClient } from '@/lib/backend/client'
import { base64ToBytes, bytesToBase64 } from '@/lib/crypto/bytes'
import { isPlain } from '@/lib/messenger/untrusted'
import { secure } from '@/lib/storage/secure'

/** With which this device opens what is sealed for it; others read the public half. */
export type DeviceKey = {
  /** Its row in `device_keys`. */
  id: string
  user: string
  publicKey: Uint8Array
  secretKey: Uint8Array
}

const KEY_LENGTH = 32
const nameFor = (userId: string) => `velmo.device-key.v1.${userId}`

/** The person's who is signed in. */
let known: DeviceKey | null = null
const registering = new Map<string, Promise<DeviceKey | null>>()

/** Null: not 32 bytes. */
export function keyBytes(text: unknown): Uint8Array | null {
  const bytes = base64ToBytes(String(text))
  return bytes.length === KEY_LENGTH ? bytes : null
}

/** Throws while the protected store doesn't answer: a new key would take the place of a good one. */
async function readKept(userId: string): Promise<DeviceKey | null> {
  const text = await secure.getSealed(nameFor(userId))
  try {
    const kept: unknown = JSON.parse(text ?? 'null')
    if (!isPlain(kept) || typeof kept.id !== 'string' || !kept.id || kept.user !== userId) return null
    const [publicKey, secretKey] = [keyBytes(kept.pub), keyBytes(kept.sec)]
    return publicKey && secretKey && { id: kept.id, user: userId, publicKey, secretKey }
  } catch {
    return null
  }
}

const keep = ({ id, user, publicKey, secretKey }: DeviceKey) =>
  secure.setSealed(
    nameFor(user),
    JSON.stringify({ id, user, pub: bytesToBase64(publicKey), sec: bytesToBase64(secretKey) }),
  )

const dropRow = async (db: BackendClient, id: string) =>
  void (await db.from('device_keys').delete().eq('id', id))

async function register(db: BackendClient, userId: string): Promise<DeviceKey | null> {
  const kept = await readKept(userId)
  if (kept) {
    const { data, error } = await db.from('device_keys').select('id').eq('id', kept.id).maybeSingle()
    if (error) return null
    if (data) return kept
  }
  const pair = kept ?? (await import('@/lib/crypto/nacl')).nacl.box.keyPair()
  const row = { public_key: bytesToBase64(pair.publicKey) }
  const { data } = await db.from('device_keys').insert(row).select('id, user_id').single()
  if (!data) return null
  if (data.user_id !== userId) {
    // Another account has signed in meanwhile, and the key is not theirs.
    await dropRow(db, data.id)
    return null
  }
  const made = { id: data.id, user: userId, publicKey: pair.publicKey, secretKey: pair.secretKey }
  await keep(made)
  return made
}

/** This device's key for the person, made and registered at the first time; null when that can't be done now. */
export function ensureDeviceKey(db: BackendClient, userId: string): Promise<DeviceKey | null> {
  if (known?.user === userId) return Promise.resolve(known)
  const running = registering.get(userId)
  if (running) return running
  const registered = register(db, userId)
    .then(key => {
      if (key) known = key
      return key
    })
    .catch(() => null)
    .finally(() => registering.delete(userId))
  registering.set(userId, registered)
  return registered
}

/** At the sign-out. `signedIn`: a client that still speaks for the person, or null. */
export async function forgetDeviceKey(signedIn: Promise<BackendClient | null>, userId: string) {
  await registering.get(userId)
  const key = known?.user === userId ? known : await readKept(userId).catch(() => null)
  if (known?.user === userId) known = null
  // Here first: the same person may sign in again, with a new key, while the server still hasn't answered.
  await secure.removeSealed(nameFor(userId)).catch(() => {})
  const db = key && (await signedIn)
  if (db) await dropRow(db, key.id)
}
