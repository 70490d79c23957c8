/*
 * Pins the exact results of the hashes and of the decoder, broken bytes included, because stored
 * keys depend on both.
 */
import { expect, test } from 'vitest'
import { cyrb53, hashKey, utf8 } from './text'

test('Keys that people’s chats hold are found again', () => {
  expect(hashKey('abc')).toBe('186f8ts8naasssnt5s0ng')
  expect(hashKey('123|45')).toBe('19ivvx7hbyt1bob6opx9jh')
  expect(cyrb53('a', 0)).toBe(7929297801672961)
})

test.each<[string, number[], string]>([
  ['a mark of the byte order', [0xef, 0xbb, 0xbf, 0x61], 'a'],
  ['too long a form', [0xc0, 0x80], '\ufffd\ufffd'],
  ['a lone half of a pair', [0xed, 0xa0, 0x80, 0x61], '\ufffda'],
  ['a long form of a short letter', [0xe0, 0x80, 0x80, 0x61], '\ufffda'],
  ['more than there are letters', [0xf4, 0x90, 0x80, 0x80, 0x61], '\ufffda'],
  ['a letter that breaks off', [0xe2, 0x82, 0x61], '\ufffd\ufffda'],
  ['the end within a letter', [0x61, 0xf0, 0x9f, 0x98], 'a\ufffd\ufffd\ufffd'],
])('Bytes with %s are read', (_, bytes, text) => {
  expect(utf8(new Uint8Array(bytes))).toBe(text)
})

test('Long texts come back whole, wherever an emoji stands', () => {
  // A group is four units long and a piece holds 8192, so the shift moves the emoji against the
  // end of the first piece: with 1 it fills the last two places, with 2 it has to wait for the
  // next piece.
  for (const shift of [0, 1, 2]) {
    const text = 'x'.repeat(shift) + 'я😀€'.repeat(9000)
    expect(utf8(new TextEncoder().encode(text))).toBe(text)
  }
})
