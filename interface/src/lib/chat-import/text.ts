/**
 * Decodes bytes to text and hashes text to short keys. `utf8` collects 16-bit units in a buffer of
 * this size and empties it into `pieces`, which keeps the argument list of `fromCharCode` short.
 * `hashKey` joins two runs of `cyrb53` with different seeds.
 */
const PIECE = 8192

/** The smallest code point that needs so many further bytes. */
const SMALLEST = [0, 0x80, 0x800, 0x10000]

/**
 * Zero stands for a byte that cannot begin a longer letter, such as 0x80 or 0xc0.
 */
function furtherBytes(first: number): number {
  if (first >= 0xc2 && first <= 0xdf) return 1
  if (first >= 0xe0 && first <= 0xef) return 2
  return first >= 0xf0 && first <= 0xf4 ? 3 : 0
}

/** Row keys hang on what becomes of broken bytes, so this may never decode otherwise. */
export function utf8(bytes: Uint8Array): string {
  const units = new Uint16Array(PIECE)
  const pieces: string[] = []
  let used = 0
  let at = bytes[0] === 0xef && bytes[1] === 0xbb && bytes[2] === 0xbf ? 3 : 0
  while (at < bytes.length) {
    // One pass may write two units, so two places must be free.
    if (used > PIECE - 2) {
      pieces.push(String.fromCharCode.apply(null, units.subarray(0, used) as unknown as number[]))
      used = 0
    }
    const first = bytes[at++]!
    if (first < 0x80) {
      units[used++] = first
      continue
    }
    const further = furtherBytes(first)
    let point = first & (0x3f >> further)
    let read = 0
    while (read < further && at + read < bytes.length && (bytes[at + read]! & 0xc0) === 0x80)
      point = (point << 6) | (bytes[at + read++]! & 0x3f)
    // `at` has moved past the first byte only, so the bytes after it are read anew: e2 82 61 gives
    // two replacement marks and 'a'.
    if (further === 0 || read < further) {
      units[used++] = 0xfffd
      continue
    }
    at += further
    if (point < SMALLEST[further]! || (point >= 0xd800 && point <= 0xdfff) || point > 0x10ffff) {
      units[used++] = 0xfffd
    } else if (point > 0xffff) {
      // Splits a letter into a pair: 0x1f600 becomes 0xd83d and 0xde00.
      units[used++] = 0xd7c0 + (point >> 10)
      units[used++] = 0xdc00 + (point & 0x3ff)
    } else {
      units[used++] = point
    }
  }
  pieces.push(String.fromCharCode.apply(null, units.subarray(0, used) as unknown as number[]))
  return pieces.join('')
}

export function cyrb53(text: string, seed: number): number {
  let h1 = 0xdeadbeef ^ seed
  let h2 = 0x41c6ce57 ^ seed
  for (let at = 0; at < text.length; at++) {
    const unit = text.charCodeAt(at)
    h1 = Math.imul(h1 ^ unit, 0x9e3779b1)
    h2 = Math.imul(h2 ^ unit, 0x5f356495)
  }
  h1 = Math.imul(h1 ^ (h1 >>> 16), 0x85ebca6b) ^ Math.imul(h2 ^ (h2 >>> 13), 0xc2b2ae35)
  // Uses the `h1` just changed above, so the two lines cannot be swapped.
  h2 = Math.imul(h2 ^ (h2 >>> 16), 0x85ebca6b) ^ Math.imul(h1 ^ (h1 >>> 13), 0xc2b2ae35)
  // 21 bits above 32 stay below 2^53, so the number is exact; `>>> 0` keeps the lower half from
  // being negative.
  return (h2 & 0x1fffff) * 0x100000000 + (h1 >>> 0)
}

/** Stored in people's chats for ever: another hash would import whole histories twice. */
export const hashKey = (text: string) => cyrb53(text, 1).toString(36) + cyrb53(text, 2).toString(36)
