import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import { inTurn } from './turns'

// Long work on the threads that also read files: however many sign in at once, some stay free.
const few = inTurn(2, false)
const hash = promisify<string, Buffer, number, Buffer>(scrypt)
const derive = (secret: string, salt: Buffer, length: number) => few('', () => hash(secret, salt, length))

/** A salted hash; two of one secret differ. */
export async function hashSecret(secret: string): Promise<string> {
  const salt = randomBytes(16)
  return `${salt.toString('base64url')}.${(await derive(secret, salt, 32)).toString('base64url')}`
}

// Without an account the same work is done, so that the time tells nothing about who has one.
const nobody = hashSecret(randomBytes(16).toString('hex'))

export async function isSecret(secret: unknown, hash: string | null | undefined): Promise<boolean> {
  const [salt = '', key = ''] = (hash ?? (await nobody)).split('.')
  const given = await derive(String(secret ?? ''), Buffer.from(salt, 'base64url'), 32)
  return timingSafeEqual(given, Buffer.from(key, 'base64url')) && Boolean(hash)
}
