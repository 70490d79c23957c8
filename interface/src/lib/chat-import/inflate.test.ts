/*
 * Tests the inflater with hand-written bit streams that each have to fail with a certain message,
 * with random data packed by Node's zlib, and with an output over the size limit. The streams are
 * put together from named pieces of the format, and `stream` turns them into bytes.
 */
import { constants, deflateRawSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { EXPORT_MAX_BYTES, ImportFileError } from './file-error'
import { InflateError, inflateRaw } from './inflate'

/** Bits in the order in which they are read. */
function stream(bits: string) {
  const all = bits.replaceAll(' ', '')
  // DEFLATE fills each byte from its lowest bit, so every group of eight is reversed before
  // parsing: `110` becomes `011`, which is 3.
  return Uint8Array.from({ length: Math.ceil(all.length / 8) }, (_, at) =>
    Number.parseInt(`0${[...all.slice(at * 8, at * 8 + 8)].reverse().join('')}`, 2),
  )
}

const LAST = '1'
/**
 * Type 0 in two bits, then five zeros that fill up the byte after the flag for the last block.
 */
const STORED = '00 00000'
/**
 * Type 1, with its low bit first.
 */
const FIXED = '10'
/** Two codes of one bit, for the first two of: repeat the last length, 3 to 10 zeros, 11 to 138 zeros. */
const twoOf = (...codes: [string, string, string]) => `01 00000 00000 0000 ${codes.join(' ')} 000`
/**
 * The fixed code of symbol 257, a match of length 3.
 */
const SHORTEST_MATCH = '0000001'

// In the fixed code `11000110` is symbol 286 and `11110` is distance symbol 30, each one past the
// end of its table. `10010001` is the letter "a", which gives the match something to refer to.
test.each([
  ['обрыв потока', LAST],
  ['неизвестный блок', `${LAST} 11`],
  ['плохой блок', `${LAST} ${STORED} ${'0'.repeat(32)}`],
  ['обрыв потока', `${LAST} ${STORED} 1${'0'.repeat(15)} 0${'1'.repeat(15)}`],
  ['плохая длина', `${LAST} ${FIXED} 11000110`],
  ['плохое расстояние', `${LAST} ${FIXED} 10010001 ${SHORTEST_MATCH} 11110`],
  ['ссылка до начала', `${LAST} ${FIXED} ${SHORTEST_MATCH} 00000`],
  ['повтор без начала', `${LAST} ${twoOf('100', '100', '000')} 0`],
  ['лишние длины', `${LAST} ${twoOf('000', '100', '100')} 1 1111111 1 1111111`],
  ['плохой код', `${LAST} ${twoOf('000', '100', '000')} ${'1'.repeat(15)}`],
])('"%s" tells what is wrong', (message, bits) => {
  expect(() => inflateRaw(stream(bits))).toThrow(new InflateError(message))
})

test('An empty stored block holds nothing', () => {
  expect(inflateRaw(new Uint8Array([1, 0, 0, 0xff, 0xff]))).toEqual(new Uint8Array())
})

/** Texts of all kinds: few or many letters, repeated or not. */
function randomBytes() {
  // The cube favours small numbers, so few different letters and much repetition are common.
  const letters = 1 + Math.floor(Math.random() ** 3 * 256)
  const bytes: number[] = []
  for (const length = Math.random() ** 3 * 50_000; bytes.length < length; ) {
    const repeat = Math.random() < 0.3 && bytes.length > 0
    const from = Math.floor(Math.random() * bytes.length)
    if (repeat) bytes.push(...bytes.slice(from, from + 300))
    else bytes.push(Math.floor(Math.random() * letters))
  }
  return Uint8Array.from(bytes)
}

test('What another packer packs comes back unchanged', () => {
  const { Z_DEFAULT_STRATEGY, Z_FIXED, Z_HUFFMAN_ONLY, Z_RLE } = constants
  for (let run = 0; run < 100; run++) {
    const bytes = randomBytes()
    const strategy = [Z_DEFAULT_STRATEGY, Z_FIXED, Z_HUFFMAN_ONLY, Z_RLE][run % 4]!
    const packed = deflateRawSync(bytes, { level: run % 10, strategy })
    // The hint is missing, far too small, exact or too large; none of these may change the result.
    const size = [0, 1, bytes.length, 2 * bytes.length][Math.floor(Math.random() * 4)]!
    if (Buffer.compare(inflateRaw(packed, size), bytes)) {
      throw new Error(`Came back changed: ${Buffer.from(packed).toString('base64')}`)
    }
    // At least one byte is cut off, as `Math.random()` stays below 1.
    const cut = packed.subarray(0, Math.floor(Math.random() * packed.length))
    expect(() => inflateRaw(cut, size)).toThrow('обрыв потока')
  }
})

test('A small entry can’t fill the memory', () => {
  // One byte over the limit, while the size given below claims only 100.
  const packed = deflateRawSync(new Uint8Array(EXPORT_MAX_BYTES + 1))
  expect(() => inflateRaw(packed, 100)).toThrow(new ImportFileError('import_too_big'))
})
