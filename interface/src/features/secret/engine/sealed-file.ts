/*
 * Seals a file under a fresh random key and opens it again with that key and the nonce prefix.
 * Both directions derive the piece count from the length alone and must agree on piece size, tag
 * size and nonce layout, or nothing opens. The sealed data holds neither key nor prefix; they are
 * returned beside it as base64.
 */
import { base64ToBytes, bytesToBase64 } from '@/lib/crypto/bytes'
import { nacl } from '@/lib/crypto/nacl'
import { secureRandomBytes } from '@/lib/crypto/random'
import { SecretError } from './protocol'

// A file is sealed piece by piece. Each piece's nonce holds its number and whether it is the last, so that nobody can
// cut the file short or change the order.

type Bytes = Uint8Array<ArrayBuffer>

export const FILE_CHUNK = 65_536
const TAG = 16
/**
 * With the 8 bytes of the piece number this makes the 24 bytes that secretbox needs.
 */
const PREFIX = 16

function nonceOf(prefix: Uint8Array, index: number, last: boolean): Uint8Array {
  const nonce = new Uint8Array(PREFIX + 8)
  nonce.set(prefix)
  new DataView(nonce.buffer).setBigUint64(PREFIX, BigInt(index))
  // The top bit of the big-endian number is free, as no index comes near 2^63.
  if (last) nonce[PREFIX]! |= 0x80
  return nonce
}

/**
 * An empty file still has one piece, so even it gets a tag that can be checked.
 */
const pieces = (length: number, size: number) => Math.max(1, Math.ceil(length / size))

export type SealedFile = { data: Bytes; key: string; nonce: string }

export function sealFile(plain: Uint8Array): SealedFile {
  const key = secureRandomBytes(32)
  const prefix = secureRandomBytes(PREFIX)
  const count = pieces(plain.length, FILE_CHUNK)
  const data = new Uint8Array(plain.length + TAG * count)
  for (let i = 0; i < count; i++) {
    const piece = plain.subarray(i * FILE_CHUNK, (i + 1) * FILE_CHUNK)
    // For 100,000 bytes there are two pieces: the second holds 34,464 bytes, starts at 65,552, and
    // the whole comes to 100,032.
    data.set(nacl.secretbox(piece, nonceOf(prefix, i, i === count - 1), key), i * (FILE_CHUNK + TAG))
  }
  const sealed = { data, key: bytesToBase64(key), nonce: bytesToBase64(prefix) }
  // Wiped only after the base64 copy above has been made.
  key.fill(0)
  return sealed
}

export function openFile(data: Uint8Array, keyText: string, nonceText: string): Bytes {
  const key = base64ToBytes(keyText)
  const prefix = base64ToBytes(nonceText)
  if (key.length !== 32 || prefix.length !== PREFIX) throw new SecretError('forged')
  const sealedChunk = FILE_CHUNK + TAG
  const count = pieces(data.length, sealedChunk)
  // Data shorter than one tag would give a negative length; it gets an empty array here and then
  // fails to open.
  const plain = new Uint8Array(Math.max(0, data.length - TAG * count))
  try {
    for (let i = 0; i < count; i++) {
      const piece = data.subarray(i * sealedChunk, (i + 1) * sealedChunk)
      const opened = nacl.secretbox.open(piece, nonceOf(prefix, i, i === count - 1), key)
      // One bad piece rejects the whole file, and nothing opened so far is returned.
      if (!opened) throw new SecretError('forged')
      plain.set(opened, i * FILE_CHUNK)
    }
  } finally {
    key.fill(0)
  }
  return plain
}
