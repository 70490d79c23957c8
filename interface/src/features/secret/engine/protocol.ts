import { base64ToBytes, bytesToBase64, toHex } from '@/lib/crypto/bytes'
import { emojiOf, LABELS } from '@/lib/crypto/fingerprint'
import { nacl } from '@/lib/crypto/nacl'
import { secureRandomBytes } from '@/lib/crypto/random'
import type { SecretPayload } from './payload'

// Two devices agree on a root once; from then on each direction has a chain that gives every message a key of its own
// and can't be turned back. Nothing here is kept: whoever calls stores the state that comes back, before anything else
// of that chat is sealed or opened.

type Bytes = Uint8Array<ArrayBuffer>

const PROTOCOL = 1
const HEADER = 29
const NONCE = 24
const TAG = 16
/** More lost messages in a row end the chat. */
const MOST_PASSED_OVER = 1000
const MOST_SKIPPED_KEYS = 200

export type RatchetState = {
  v: number
  sendCk: string
  sendN: number
  recvCk: string
  recvN: number
  /** Keys of messages that were passed over and may still arrive. */
  skipped: Record<string, string>
}

type SecretErrorKind = 'short' | 'version' | 'replay' | 'gap' | 'forged'

export class SecretError extends Error {
  override name = 'SecretError'
  constructor(readonly kind: SecretErrorKind) {
    super(kind)
  }
}

export const utf8 = (text: string) => new TextEncoder().encode(text)
export const fromUtf8 = (bytes: Uint8Array) => new TextDecoder('utf-8', { fatal: true }).decode(bytes)

export function concat(...parts: readonly Uint8Array[]): Bytes {
  const whole = new Uint8Array(parts.reduce((sum, { length }) => sum + length, 0))
  let at = 0
  for (const part of parts) {
    whole.set(part, at)
    at += part.length
  }
  return whole
}

const BLOCK = 128

/** The first half of HMAC-SHA-512. */
export function hmac(key: Uint8Array, data: Uint8Array): Bytes {
  const block = new Uint8Array(BLOCK)
  block.set(key.length > BLOCK ? nacl.hash(key) : key)
  const inner = nacl.hash(
    concat(
      block.map(byte => byte ^ 0x36),
      data,
    ),
  )
  const outer = nacl.hash(
    concat(
      block.map(byte => byte ^ 0x5c),
      inner,
    ),
  )
  block.fill(0)
  return new Uint8Array(outer.subarray(0, 32))
}

type KeyPair = { publicKey: Uint8Array; secretKey: Uint8Array }
export const newKeyPair = (): KeyPair => nacl.box.keyPair()
export const newMessageId = () => toHex(secureRandomBytes(16))

export function startRatchet(
  chat: string,
  own: KeyPair,
  peerKey: Uint8Array,
  initiator: boolean,
): RatchetState {
  const shared = nacl.box.before(peerKey, own.secretKey)
  const keys = initiator ? [own.publicKey, peerKey] : [peerKey, own.publicKey]
  const root = hmac(shared, concat(utf8(LABELS.secretRoot), utf8(chat), ...keys))
  const there = bytesToBase64(hmac(root, utf8(LABELS.initiatorToAcceptor)))
  const back = bytesToBase64(hmac(root, utf8(LABELS.acceptorToInitiator)))
  shared.fill(0)
  root.fill(0)
  const [sendCk, recvCk] = initiator ? [there, back] : [back, there]
  return { v: PROTOCOL, sendCk, sendN: 0, recvCk, recvN: 0, skipped: {} }
}

function step(chain: Uint8Array) {
  const taken = { key: hmac(chain, Uint8Array.of(1)), next: hmac(chain, Uint8Array.of(2)) }
  chain.fill(0)
  return taken
}

export function seal(state: RatchetState, payload: SecretPayload): { body: string; state: RatchetState } {
  const n = state.sendN
  const { key, next } = step(base64ToBytes(state.sendCk))
  const nonce = secureRandomBytes(NONCE)
  const sealed = nacl.secretbox(utf8(JSON.stringify({ n, payload })), nonce, key)
  key.fill(0)
  const header = new Uint8Array(5)
  header[0] = PROTOCOL
  new DataView(header.buffer).setUint32(1, n)
  return {
    body: bytesToBase64(concat(header, nonce, sealed)),
    state: { ...state, sendCk: bytesToBase64(next), sendN: n + 1 },
  }
}

/** The key of message `n`, and what the state's receiving half is once it was used. */
function keyOf(state: RatchetState, n: number) {
  const skipped = { ...state.skipped }
  const kept = skipped[n]
  if (n < state.recvN) {
    if (!kept) throw new SecretError('replay')
    delete skipped[n]
    return { key: base64ToBytes(kept), after: { skipped } }
  }
  if (n - state.recvN > MOST_PASSED_OVER) throw new SecretError('gap')
  let taken = step(base64ToBytes(state.recvCk))
  for (let passed = state.recvN; passed < n; passed++) {
    skipped[passed] = bytesToBase64(taken.key)
    taken = step(taken.next)
  }
  const after = { skipped, recvCk: bytesToBase64(taken.next), recvN: n + 1 }
  return { key: taken.key, after }
}

function readSealed(sealed: Uint8Array, nonce: Uint8Array, key: Uint8Array, n: number): unknown {
  const plain = nacl.secretbox.open(sealed, nonce, key)
  key.fill(0)
  try {
    const read = plain && JSON.parse(fromUtf8(plain))
    if (read?.n === n && typeof read.payload?.id === 'string') return read.payload
  } catch {}
  throw new SecretError('forged')
}

function keepNewest(skipped: Record<string, string>) {
  // Whole numbers stand in a record in their order.
  const numbers = Object.keys(skipped)
  for (const n of numbers.slice(0, Math.max(0, numbers.length - MOST_SKIPPED_KEYS))) delete skipped[n]
  return skipped
}

/** Throws a `SecretError`; the chat then goes on with the state it had. */
export function open(state: RatchetState, body: string): { payload: unknown; state: RatchetState } {
  const bytes = base64ToBytes(body)
  if (bytes.length < HEADER + TAG) throw new SecretError('short')
  if (bytes[0] !== PROTOCOL) throw new SecretError('version')
  const n = new DataView(bytes.buffer).getUint32(1)
  const { key, after } = keyOf(state, n)
  const payload = readSealed(bytes.subarray(HEADER), bytes.subarray(5, HEADER), key, n)
  return { payload, state: { ...state, ...after, skipped: keepNewest(after.skipped) } }
}

export type Fingerprint = { emoji: string[]; hex: string }

/** The initiator's key goes first on both sides, or they would compare different ones. */
export function chatFingerprint(
  chat: string,
  initiatorKey: Uint8Array,
  acceptorKey: Uint8Array,
): Fingerprint {
  const digest = nacl.hash(concat(utf8(LABELS.secretFingerprint), utf8(chat), initiatorKey, acceptorKey))
  return { emoji: emojiOf(digest, 8), hex: toHex(digest.subarray(0, 32)) }
}
