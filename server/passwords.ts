import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import { inRotation } from './turns'

// Long work on the threads that also read files: however many sign in at once, some stay free. Addresses take turns, or
// one that tries thousands of passwords would keep everybody else waiting.
const few = inRotation(2)
const hash = promisify<string, Buffer, number, Buffer>(scrypt)
const derive = (secret: string, salt: Buffer, address: string) => few(address, () => hash(secret, salt, 32))

/** A salted hash; two of one secret differ. `address`: where the wish comes from. */
export async function hashSecret(secret: string, address = ''): Promise<string> {
  const salt = randomBytes(16)
  return `${salt.toString('base64url')}.${(await derive(secret, salt, address)).toString('base64url')}`
}

// Without an account the same work is done, so that the time tells nothing about who has one.
const nobody = hashSecret(randomBytes(16).toString('hex'))

export async function isSecret(
  secret: unknown,
  hash: string | null | undefined,
  address: string,
): Promise<boolean> {
  const [salt = '', key = ''] = (hash ?? (await nobody)).split('.')
  const given = await derive(String(secret ?? ''), Buffer.from(salt, 'base64url'), address)
  return timingSafeEqual(given, Buffer.from(key, 'base64url')) && Boolean(hash)
}
