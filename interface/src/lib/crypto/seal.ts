import { secureRandomBytes } from './random'

const NONCE_LENGTH = 12

/** For 32 bytes from `secureRandomBytes`. */
export const sealingKey = (bytes: Uint8Array<ArrayBuffer>): Promise<CryptoKey> =>
  crypto.subtle.importKey('raw', bytes, 'AES-GCM', false, ['encrypt', 'decrypt'])

/** Whoever has the key reads it again, and notices any change. */
export async function seal(
  key: CryptoKey,
  content: Uint8Array<ArrayBuffer>,
): Promise<Uint8Array<ArrayBuffer>> {
  const iv = secureRandomBytes(NONCE_LENGTH)
  const sealed = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, key, content)
  return Uint8Array.from([...iv, ...new Uint8Array(sealed)])
}

/** Null: sealed with another key, or changed since. */
export async function unseal(
  key: CryptoKey,
  sealed: Uint8Array<ArrayBuffer>,
): Promise<Uint8Array<ArrayBuffer> | null> {
  const iv = sealed.slice(0, NONCE_LENGTH)
  try {
    const content = await crypto.subtle.decrypt({ name: 'AES-GCM', iv }, key, sealed.slice(NONCE_LENGTH))
    return new Uint8Array(content)
  } catch {
    return null
  }
}
