const MOST = 1024

/** The one source of random bytes for keys, salts and nonces: 1 to 1024 a call, never from a weaker source. */
export function secureRandomBytes(count: number): Uint8Array<ArrayBuffer> {
  if (!Number.isInteger(count) || count < 1 || count > MOST) throw new RangeError('bad length')
  if (typeof globalThis.crypto?.getRandomValues !== 'function') throw new Error('no secure random')
  return crypto.getRandomValues(new Uint8Array(count))
}

/** Fills as many bytes as there are. */
export function fillRandom(bytes: Uint8Array) {
  for (let at = 0; at < bytes.length; at += MOST)
    bytes.set(secureRandomBytes(Math.min(MOST, bytes.length - at)), at)
}
