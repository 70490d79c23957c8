/*
 * Checks the ratchet, the sealed files and the fingerprint with real keys. Two states made from
 * crossed key pairs play both sides of a chat; `write` seals on one of them, and the bodies are
 * then opened in another order, altered or repeated on the other.
 */
import { createHmac } from 'node:crypto'
import { expect, test } from 'vitest'
import { base64ToBytes, bytesToBase64 } from '@/lib/crypto/bytes'
import type { SecretPayload } from './payload'
import {
  chatFingerprint,
  hmac,
  newKeyPair,
  newMessageId,
  open,
  SecretError,
  seal,
  startRatchet,
  utf8,
} from './protocol'
import { FILE_CHUNK, openFile, sealFile } from './sealed-file'

/**
 * Undefined if nothing was thrown. Any other error goes on, so that a crash can't pass for a
 * refusal.
 */
const kindOf = (work: () => unknown) => {
  try {
    work()
  } catch (error) {
    if (error instanceof SecretError) return error.kind
    throw error
  }
}

function pair() {
  const [ann, bob] = [newKeyPair(), newKeyPair()]
  return {
    ann: startRatchet('chat', ann, bob.publicKey, true),
    bob: startRatchet('chat', bob, ann.publicKey, false),
  }
}

/** Seals as many messages as asked for. */
function write(state: ReturnType<typeof pair>['ann'], count: number) {
  const bodies: string[] = []
  for (let n = 0; n < count; n++) {
    const payload: SecretPayload = { id: newMessageId(), kind: 'text', text: `${n}`, at: 1 }
    const sealed = seal(state, payload)
    bodies.push(sealed.body)
    // The next message needs the advanced chain; sealing from the old state would use the same
    // number and key again.
    state = sealed.state
  }
  return { state, bodies }
}

test('the hash is the first half of HMAC-SHA-512, for keys of any length', () => {
  // HMAC-SHA-512 has blocks of 128 bytes: a key up to that length is padded with zeros, one of 129
  // is hashed first.
  for (const length of [0, 32, 128, 129]) {
    const key = new Uint8Array(length).fill(7)
    const expected = createHmac('sha512', key).update('data').digest().subarray(0, 32)
    expect(Buffer.from(hmac(key, utf8('data')))).toEqual(expected)
  }
})

test('messages open in any order, each once, and both directions go on side by side', () => {
  const { ann, bob } = pair()
  const { bodies } = write(ann, 4)
  let state = bob
  for (const n of [0, 2, 1, 3]) {
    const opened = open(state, bodies[n]!)
    expect(opened.payload).toMatchObject({ text: `${n}` })
    state = opened.state
    // Opening 2 after 0 puts the key of 1 aside. Message 1 then uses it up, so nothing is left
    // when 3 comes.
    expect(Object.keys(state.skipped)).toEqual(n === 2 ? ['1'] : [])
    expect(kindOf(() => open(state, bodies[n]!))).toBe('replay')
  }
  const answer = write(state, 1).bodies[0]!
  expect(open(ann, answer).payload).toMatchObject({ text: '0' })
  // Bob's receiving chain differs from his sending one, so he can't open what he sealed himself.
  expect(kindOf(() => open(bob, answer))).toBe('forged')
})

test('what was changed or lies too far ahead is refused and leaves the state as it was', () => {
  const { ann, bob } = pair()
  const { bodies } = write(ann, 1002)
  const changed = (body: string, at: number) => {
    const bytes = base64ToBytes(body)
    bytes[at]! ^= 1
    return bytesToBase64(bytes)
  }
  const before = structuredClone(bob)
  expect(kindOf(() => open(bob, changed(bodies[0]!, 60)))).toBe('forged')
  // Byte 4 is the lowest of the message number: flipping its last bit turns 2 into 3, and the key
  // derived for 3 doesn't fit.
  expect(kindOf(() => open(bob, changed(bodies[2]!, 4)))).toBe('forged')
  expect(kindOf(() => open(bob, changed(bodies[0]!, 0)))).toBe('version')
  // One byte less than the 29 of the header and the 16 of the tag.
  expect(kindOf(() => open(bob, bytesToBase64(base64ToBytes(bodies[0]!).subarray(0, 44))))).toBe('short')
  // Number 1001 would pass over 1001 messages, one more than allowed; 1000 below is just within
  // the limit.
  expect(kindOf(() => open(bob, bodies[1001]!))).toBe('gap')
  expect(bob).toEqual(before)
  const { skipped } = open(bob, bodies[1000]!).state
  // Messages 0 to 999 were passed over, and only the newest 200 keys are kept: 800 to 999.
  expect([Object.keys(skipped).length, Object.keys(skipped)[0]]).toEqual([200, '800'])
})

test('a file comes back whole, and neither shortened nor in another order', () => {
  // Each chunk grows by 16 bytes. An empty file still has one chunk, and one byte more than two
  // chunks makes three: 48 bytes added to that one give 49.
  for (const [size, sealedSize] of [
    [0, 16],
    [FILE_CHUNK, FILE_CHUNK + 16],
    [2 * FILE_CHUNK + 1, 2 * FILE_CHUNK + 49],
  ]) {
    const plain = new Uint8Array(size!).map((_, n) => n % 251)
    const { data, key, nonce } = sealFile(plain)
    expect(data.length).toBe(sealedSize)
    expect(openFile(data, key, nonce)).toEqual(plain)
  }
  const { data, key, nonce } = sealFile(new Uint8Array(2 * FILE_CHUNK))
  const piece = FILE_CHUNK + 16
  const swapped = new Uint8Array([...data.subarray(piece), ...data.subarray(0, piece)])
  // Both are made of whole, unaltered pieces, so only their place in the file or a missing end can
  // give them away.
  for (const wrong of [data.subarray(0, piece), swapped]) {
    expect(kindOf(() => openFile(wrong, key, nonce))).toBe('forged')
  }
  expect(kindOf(() => openFile(data, key, key))).toBe('forged')
})

test('both sides see the same fingerprint, and another one for any other key', () => {
  const [one, two] = [newKeyPair().publicKey, newKeyPair().publicKey]
  const seen = chatFingerprint('chat', one, two)
  expect([seen.emoji.length, seen.hex.length]).toEqual([8, 64])
  // The order of the keys counts, which is why both sides must agree on whose goes first.
  expect(chatFingerprint('chat', two, one).hex).not.toBe(seen.hex)
})
