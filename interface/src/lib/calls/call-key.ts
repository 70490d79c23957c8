import type { BackendClient } from '@/lib/backend/client'
import { base64ToBytes, bytesToBase64, toHex } from '@/lib/crypto/bytes'
import { emojiOf, LABELS } from '@/lib/crypto/fingerprint'
import { nacl } from '@/lib/crypto/nacl'
import { secureRandomBytes } from '@/lib/crypto/random'
import type { CallKeyEnvelopes } from '@/lib/messenger/areas/calls'
import { serverNow } from '@/lib/server-time'
import { type DeviceKey, ensureDeviceKey, keyBytes } from './device-key'
import { rosterForSealing } from './roster'

// A call's key is made by the caller and sealed for each device of the chat's members. Without one a call simply
// isn't encrypted, so nothing here fails: the answer is null.

/** The key of a call, as its room uses it. */
export type CallSecret = {
  /** For the media library, which makes its own keys of it. */
  passphrase: string
  /** By which devices see that they have the same key. */
  fingerprint: string
  deviceKeyId: string
  /** Device key id → public key of the other devices known to hold the call's key. */
  peers: ReadonlyMap<string, Uint8Array>
  ownPublicKey: Uint8Array
  key: Uint8Array
}

const KEY_LENGTH = 32
const NONCE_LENGTH = nacl.box.nonceLength
const OLDEST_MS = 12 * 60 * 60 * 1000

const hashOf = (label: string, ...parts: Uint8Array[]) =>
  nacl.hash(Uint8Array.from([...new TextEncoder().encode(label), ...parts.flatMap(part => [...part])]))

export const fingerprintOf = (key: Uint8Array) => toHex(hashOf(LABELS.callFingerprint, key).subarray(0, 8))

/** The same four for both people, unless somebody stands between them. */
export function safetyEmoji(one: Uint8Array, other: Uint8Array, key: Uint8Array): string[] {
  const inOrder = [one, other].sort((a, b) => (toHex(a) < toHex(b) ? -1 : 1))
  return emojiOf(hashOf(LABELS.callSafety, ...inOrder, key), 4)
}

const secretOf = (key: Uint8Array, device: DeviceKey, peers: Map<string, Uint8Array>): CallSecret => ({
  passphrase: bytesToBase64(key),
  fingerprint: fingerprintOf(key),
  deviceKeyId: device.id,
  peers,
  ownPublicKey: device.publicKey,
  key,
})

function sealFor(publicKey: Uint8Array, key: Uint8Array, device: DeviceKey): string {
  const nonce = secureRandomBytes(NONCE_LENGTH)
  return bytesToBase64(Uint8Array.from([...nonce, ...nacl.box(key, nonce, publicKey, device.secretKey)]))
}

/** For a call that I start. */
export async function sealCallKey(
  db: BackendClient,
  conversationId: string,
  userId: string,
): Promise<{ secret: CallSecret; envelopes: CallKeyEnvelopes } | null> {
  try {
    const device = await ensureDeviceKey(db, userId)
    const rows = device && (await rosterForSealing(db, conversationId))
    if (!rows?.some(row => row.user_id !== userId)) return null
    const key = secureRandomBytes(KEY_LENGTH)
    const peers = new Map<string, Uint8Array>()
    const to = { [device!.id]: sealFor(device!.publicKey, key, device!) }
    for (const { id, public_key } of rows) {
      const publicKey = keyBytes(public_key)
      if (id === device!.id || !publicKey) continue
      to[id] = sealFor(publicKey, key, device!)
      peers.set(id, publicKey)
    }
    if (!peers.size) return null
    return { secret: secretOf(key, device!, peers), envelopes: { v: 1, from: device!.id, to } }
  } catch {
    return null
  }
}

/** For a call that I answer; without its id the newest of the chat. */
export async function openCallKey(
  db: BackendClient,
  conversationId: string,
  userId: string,
  callId: string | null,
): Promise<CallSecret | null> {
  try {
    const device = await ensureDeviceKey(db, userId)
    if (!device) return null
    const running = db
      .from('call_sessions')
      .select('key_envelopes, started_by')
      .eq('conversation_id', conversationId)
      .in('status', ['active', 'ringing'])
      .gt('created_at', new Date(serverNow() - OLDEST_MS).toISOString())
    const { data: call } = await (callId ? running.eq('id', callId) : running)
      .order('created_at', { ascending: false })
      .limit(1)
      .maybeSingle()
    const { v, from, to } = (call?.key_envelopes ?? {}) as Partial<CallKeyEnvelopes>
    const envelope = to?.[device.id]
    if (v !== 1 || !from || !envelope) return null
    const { data: sender } = await db
      .from('device_keys')
      .select('public_key, user_id')
      .eq('id', from)
      .maybeSingle()
    // Or anybody in the chat could have put their own key in the place of the caller's.
    if (!sender || sender.user_id !== call!.started_by) return null
    const publicKey = keyBytes(sender.public_key)
    const bytes = base64ToBytes(envelope)
    const [nonce, box] = [bytes.subarray(0, NONCE_LENGTH), bytes.subarray(NONCE_LENGTH)]
    const key = publicKey && nacl.box.open(box, nonce, publicKey, device.secretKey)
    if (key?.length !== KEY_LENGTH) return null
    if (from !== device.id) return secretOf(key, device, new Map([[from, publicKey!]]))
    // My own call, to which I come back.
    const rows = (await rosterForSealing(db, conversationId)) ?? []
    const others = rows.flatMap(({ id, public_key }): [string, Uint8Array][] => {
      const known = id !== device.id && to[id] ? keyBytes(public_key) : null
      return known ? [[id, known]] : []
    })
    return secretOf(key, device, new Map(others))
  } catch {
    return null
  }
}
