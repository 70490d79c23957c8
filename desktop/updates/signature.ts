import { createHash, createPublicKey, sign as signBytes, verify as verifyBytes } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { pipeline } from 'node:stream/promises'

/** The release's public key in SPKI form. Without one no update is accepted. */
const PUBLIC_KEY_SPKI = import.meta.env.VELMO_UPDATE_KEY ?? ''

const PURPOSE = 'velmo-desktop-update'
const SIGNATURE_BYTES = 64

/** Version and file are signed together, so that an old installer can't pass under a new number. */
const message = (version: string, sha512: string) => Buffer.from(`${PURPOSE}\n${version}\n${sha512}\n`)

export async function fileSha512(path: string): Promise<string> {
  const hash = createHash('sha512')
  await pipeline(createReadStream(path), hash)
  return hash.digest('base64')
}

export function verify(version: string, sha512: string, signature: string): boolean {
  const bytes = Buffer.from(signature.trim(), 'base64')
  if (!PUBLIC_KEY_SPKI || bytes.length !== SIGNATURE_BYTES) return false
  const key = createPublicKey({ key: Buffer.from(PUBLIC_KEY_SPKI, 'base64'), format: 'der', type: 'spki' })
  return verifyBytes(null, message(version, sha512), key, bytes)
}

/** For the release process alone: the private key is never part of the application. */
export const sign = (version: string, sha512: string, privateKey: string) =>
  signBytes(null, message(version, sha512), privateKey).toString('base64')
