/*
 * Checks the crypto helpers against Node's `Buffer`, a fixed hash and their own round trips. The
 * random source is tried both directly and through `nacl`, since keys made by the library depend
 * on it. Sealing is tested only from outside: a wrong key, a changed byte and empty input must all
 * give null and not throw.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { base64ToBytes, bytesToBase64, toHex } from './bytes'
import { emojiOf, LABELS } from './fingerprint'
import { nacl } from './nacl'
import { secureRandomBytes } from './random'
import { seal, sealingKey, unseal } from './seal'

// Without this the missing `crypto` of one test would break the later ones that need random bytes.
afterEach(() => vi.unstubAllGlobals())

it('writes base64 and reads it as files and pages write it', () => {
  // More than the 32,768 bytes that are encoded in one piece, so the joining of pieces is tested
  // too. The values wrap at 256.
  const bytes = Uint8Array.from({ length: 40_000 }, (_, n) => n * 7)
  const text = Buffer.from(bytes).toString('base64')
  expect(bytesToBase64(bytes)).toBe(text)
  expect(base64ToBytes(`data:image/jpeg;base64,${text}`)).toEqual(bytes)
  // Lines of 76 letters without the padding, which this text does have: 40,000 bytes leave one
  // over after groups of three.
  expect(base64ToBytes(text.replace(/.{76}/g, '$&\r\n').replace(/=+$/, ''))).toEqual(bytes)
  expect([base64ToBytes(''), bytesToBase64(new Uint8Array())]).toEqual([new Uint8Array(), ''])
})

it('gives no random bytes but those of the secure source, to the library as well', () => {
  for (const count of [0, 1025, 1.5, Number.NaN]) expect(() => secureRandomBytes(count)).toThrow('bad length')
  // Looks at the last thousand bytes, which would be zeros if only the beginning of a long request
  // were filled.
  expect(nacl.randomBytes(5000).slice(4000).some(Boolean)).toBe(true)
  vi.stubGlobal('crypto', undefined)
  expect(() => secureRandomBytes(1)).toThrow('no secure random')
  expect(() => nacl.box.keyPair()).toThrow('no secure random')
})

it('keeps the labels and the emoji that other devices count on', () => {
  const every = emojiOf(
    Uint8Array.from({ length: 64 }, (_, n) => n + 128),
    64,
  )
  expect(new Set(every).size).toBe(64)
  // Joined in order, so that a label or emoji that merely changes places alters the hash as well.
  const all = new TextEncoder().encode([...Object.values(LABELS), ...every].join('\n'))
  expect(toHex(nacl.hash(all)).slice(0, 32)).toBe('df5c02378bcf9eae0e28f797d60b78a4')
})

it('opens what it sealed with the same key alone, and only unchanged', async () => {
  const [mine, other] = await Promise.all([1, 2].map(() => sealingKey(secureRandomBytes(32))))
  const content = new TextEncoder().encode('a secret')
  const sealed = await seal(mine!, content)
  expect(await unseal(mine!, sealed)).toEqual(content)
  expect(await unseal(other!, sealed)).toBeNull()
  // Flips a single bit in a copy; `sealed` itself stays as it was.
  expect(await unseal(mine!, sealed.with(20, sealed[20]! ^ 1))).toBeNull()
  expect(await unseal(mine!, new Uint8Array())).toBeNull()
})
