import { pbkdf2 } from '@noble/hashes/pbkdf2.js'
import { sha512 } from '@noble/hashes/sha2.js'
import { hexToBytes } from '@noble/hashes/utils.js'
import { toHex } from '@/lib/crypto/bytes'
import { PASSCODE_MAX, PASSCODE_MIN } from './config'

/** Few: the code keeps people away from the screen, not from the device's files. */
const HASH_ROUNDS = 256
const MOST_ROUNDS = 1_000_000
const LEAST_SALT = 16

const FORM = /^p1\.([1-9]\d{0,6})\.((?:[\da-f]{2})+)\.([\da-f]{128})(?:\.|$)/

export const validPasscode = (code: string) =>
  /^[0-9]+$/.test(code) && code.length >= PASSCODE_MIN && code.length <= PASSCODE_MAX

const derive = (code: string, salt: Uint8Array, rounds: number) =>
  pbkdf2(sha512, code, salt, { c: rounds, dkLen: 64 })

/** What is stored in place of the passcode: `p1.<rounds>.<salt>.<hash>`. */
export function hashPasscode(code: string, salt: Uint8Array, rounds = HASH_ROUNDS): string {
  if (!validPasscode(code)) throw new RangeError('bad passcode')
  if (salt.length < LEAST_SALT) throw new RangeError('short salt')
  return ['p1', rounds, toHex(salt), toHex(derive(code, salt, rounds))].join('.')
}

export function verifyPasscode(code: string, stored: string): boolean {
  const [, rounds, salt, hash] = FORM.exec(stored) ?? []
  if (!validPasscode(code) || !salt || !hash || Number(rounds) > MOST_ROUNDS) return false
  const expected = hexToBytes(hash)
  // To its end in any case, so that the time it takes tells nothing.
  const differing = derive(code, hexToBytes(salt), Number(rounds)).reduce(
    (all, byte, at) => all | (byte ^ expected[at]!),
    0,
  )
  return differing === 0
}
