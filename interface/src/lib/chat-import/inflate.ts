/*
 * Expands raw DEFLATE data synchronously. `inflateRaw` goes from block to block, and each is
 * either copied as it is or expanded with a pair of Huffman codes, fixed ones or ones described in
 * the stream. The helpers all move the same input and output objects forward, so their calls have
 * to follow the order in which the format lays out its fields. Broken data throws an InflateError,
 * and output beyond `EXPORT_MAX_BYTES` an ImportFileError.
 */
import { EXPORT_MAX_BYTES, ImportFileError } from './file-error'

/** A person reads the words for its code. */
export class InflateError extends Error {
  readonly code = 'archive_broken'
}

/**
 * `held` keeps `heldBits` unread bits, the next one lowest. `at` is the next byte to load, so it
 * may be ahead of what has really been used.
 */
type Input = { bytes: Uint8Array; at: number; held: number; heldBits: number }

/**
 * Only the first `used` bytes count. `makeRoom` may replace `bytes`, so a reference to it must not
 * be kept across that call.
 */
type Output = { bytes: Uint8Array<ArrayBuffer>; used: number }

type Huffman = {
  /** How many codes there are of each length. */
  counts: Uint16Array
  /** In the order of their codes. */
  symbols: Uint16Array
  /** By the next bits of the input: the symbol of a short code and, in the low four bits, its length. */
  short: Uint16Array
}

const LONGEST_CODE = 15
/**
 * Codes up to this length are found in one look at a table of 1,024 entries; longer ones are read
 * bit by bit.
 */
const SHORT_CODE = 10
const END_OF_BLOCK = 256

// The smallest length or distance of each symbol, and how many bits of the input are added to it.
const LENGTHS = [
  3, 4, 5, 6, 7, 8, 9, 10, 11, 13, 15, 17, 19, 23, 27, 31, 35, 43, 51, 59, 67, 83, 99, 115, 131, 163, 195,
  227, 258,
]
/**
 * Symbol 266, for example, is entry 9: length 13 plus one more bit, so 13 or 14.
 */
const LENGTH_BITS = [0, 0, 0, 0, 0, 0, 0, 0, 1, 1, 1, 1, 2, 2, 2, 2, 3, 3, 3, 3, 4, 4, 4, 4, 5, 5, 5, 5, 0]
const DISTANCES = [
  1, 2, 3, 4, 5, 7, 9, 13, 17, 25, 33, 49, 65, 97, 129, 193, 257, 385, 513, 769, 1025, 1537, 2049, 3073, 4097,
  6145, 8193, 12289, 16385, 24577,
]
const DISTANCE_BITS = [
  0, 0, 0, 0, 1, 1, 2, 2, 3, 3, 4, 4, 5, 5, 6, 6, 7, 7, 8, 8, 9, 9, 10, 10, 11, 11, 12, 12, 13, 13,
]

/**
 * The stream may stop early in this order; lengths it leaves out stay 0, which means that the
 * symbol isn't used.
 */
const ORDER_OF_LENGTHS = [16, 17, 18, 0, 8, 7, 9, 6, 10, 5, 11, 4, 12, 3, 13, 2, 14, 1, 15]

/**
 * Builds a canonical code from lengths alone: shorter codes come first, and equal lengths go by
 * symbol. Lengths 2, 1, 2 give `symbols` 1, 0, 2 with the codes 0, 10 and 11.
 */
function huffman(lengths: Uint8Array): Huffman {
  const counts = new Uint16Array(LONGEST_CODE + 1)
  for (const length of lengths) counts[length]!++
  // Symbols of length 0 have no code and must not shift the others.
  counts[0] = 0
  const next = new Uint16Array(LONGEST_CODE + 2)
  for (let length = 1; length <= LONGEST_CODE; length++) next[length + 1] = next[length]! + counts[length]!
  const symbols = new Uint16Array(lengths.length)
  for (let symbol = 0; symbol < lengths.length; symbol++) {
    const length = lengths[symbol]!
    if (length) symbols[next[length]!++] = symbol
  }
  return { counts, symbols, short: shortCodes(counts, symbols) }
}

function shortCodes(counts: Uint16Array, symbols: Uint16Array): Uint16Array {
  const short = new Uint16Array(1 << SHORT_CODE)
  let code = 0
  let index = 0
  for (let length = 1; length <= SHORT_CODE; length++, code <<= 1) {
    for (const end = index + counts[length]!; index < end; index++, code++) {
      let reversed = 0
      // The first bit of a code is its highest but arrives lowest in `held`, so the table is
      // indexed by the reversed code.
      for (let bit = 0; bit < length; bit++) reversed |= ((code >> bit) & 1) << (length - 1 - bit)
      // The bits above a short code belong to whatever follows, so each combination of them gets
      // the same entry: code 10 fills places 1, 5, 9 and so on. Places left at 0 have no short
      // code.
      for (let bits = reversed; bits < short.length; bits += 1 << length)
        short[bits] = (symbols[index]! << 4) | length
    }
  }
  return short
}

const fixed = {
  literals: huffman(new Uint8Array(288).fill(8, 0, 144).fill(9, 144, 256).fill(7, 256, 280).fill(8, 280)),
  distances: huffman(new Uint8Array(32).fill(5)),
}

/**
 * Takes up to 16 bits here, lowest first. At most 23 bits are then held, so the 32-bit operations
 * don't overflow; a count of 0 gives 0.
 */
function readBits(input: Input, count: number): number {
  while (input.heldBits < count) {
    if (input.at >= input.bytes.length) throw new InflateError('обрыв потока')
    input.held |= input.bytes[input.at++]! << input.heldBits
    input.heldBits += 8
  }
  const value = input.held & ((1 << count) - 1)
  input.held >>>= count
  input.heldBits -= count
  return value
}

function readSymbol(input: Input, { counts, symbols, short }: Huffman): number {
  // Running out of bytes is no error yet, since the last code may be shorter than ten bits.
  while (input.heldBits < SHORT_CODE && input.at < input.bytes.length) {
    input.held |= input.bytes[input.at++]! << input.heldBits
    input.heldBits += 8
  }
  const found = short[input.held & (short.length - 1)]!
  const bits = found & 15
  // At the end of the input the missing bits look like zeros, so a code longer than what is really
  // held must not count. The slow way below then reports the end.
  if (bits && bits <= input.heldBits) {
    input.held >>>= bits
    input.heldBits -= bits
    return found >> 4
  }
  // `first` is the lowest code of the current length and `index` its place in `symbols`. With
  // lengths 2, 1, 2 the bits 1, 0 pass length 1, then give code 2 with `first` 2 and `index` 1,
  // which is symbol 0.
  let code = 0
  let first = 0
  let index = 0
  for (let length = 1; length <= LONGEST_CODE; length++) {
    code |= readBits(input, 1)
    const count = counts[length]!
    if (code - first < count) return symbols[index + code - first]!
    index += count
    first = (first + count) << 1
    code <<= 1
  }
  throw new InflateError('плохой код')
}

/**
 * Has to run before every write, because writing past the end of a typed array is silently
 * ignored.
 */
function makeRoom(output: Output, count: number) {
  const needed = output.used + count
  if (needed <= output.bytes.length) return
  if (needed > EXPORT_MAX_BYTES) throw new ImportFileError('import_too_big')
  let size = output.bytes.length
  // `inflateRaw` starts with at least one byte; doubling from 0 would never end.
  while (size < needed) size *= 2
  const larger = new Uint8Array(Math.min(size, EXPORT_MAX_BYTES))
  larger.set(output.bytes.subarray(0, output.used))
  output.bytes = larger
}

/**
 * What remains of the current byte is padding: with 13 bits held, one whole byte is given back and
 * five bits are dropped.
 */
function copyStored(input: Input, output: Output) {
  // Gives back the whole bytes that were read ahead.
  input.at -= input.heldBits >> 3
  input.held = 0
  input.heldBits = 0
  const length = readBits(input, 16)
  // The length is followed by its complement, as a check.
  if (readBits(input, 16) !== (~length & 0xffff)) throw new InflateError('плохой блок')
  // Needed because `subarray` would just return less.
  if (input.at + length > input.bytes.length) throw new InflateError('обрыв потока')
  makeRoom(output, length)
  output.bytes.set(input.bytes.subarray(input.at, input.at + length), output.used)
  input.at += length
  output.used += length
}

function readCodes(input: Input) {
  const literals = readBits(input, 5) + 257
  const distances = readBits(input, 5) + 1
  const described = readBits(input, 4) + 4
  const ofLengths = new Uint8Array(19)
  for (const place of ORDER_OF_LENGTHS.slice(0, described)) ofLengths[place] = readBits(input, 3)
  const code = huffman(ofLengths)
  // Both codes share one array, since a repeat may run from the literals over into the distances.
  const lengths = new Uint8Array(literals + distances)
  let at = 0
  while (at < lengths.length) {
    const symbol = readSymbol(input, code)
    if (symbol < 16) {
      lengths[at++] = symbol
      continue
    }
    // Symbol 16 repeats the previous length, so it can't come first; 17 and 18 repeat zeros.
    if (symbol === 16 && at === 0) throw new InflateError('повтор без начала')
    const repeated = symbol === 16 ? lengths[at - 1]! : 0
    const times =
      symbol === 16
        ? 3 + readBits(input, 2)
        : symbol === 17
          ? 3 + readBits(input, 3)
          : 11 + readBits(input, 7)
    if (at + times > lengths.length) throw new InflateError('лишние длины')
    lengths.fill(repeated, at, at + times)
    at += times
  }
  return { literals: huffman(lengths.subarray(0, literals)), distances: huffman(lengths.subarray(literals)) }
}

function expandBlock(input: Input, output: Output, literals: Huffman, distances: Huffman) {
  for (;;) {
    const symbol = readSymbol(input, literals)
    if (symbol === END_OF_BLOCK) return
    if (symbol < END_OF_BLOCK) {
      makeRoom(output, 1)
      output.bytes[output.used++] = symbol
      continue
    }
    const kind = symbol - END_OF_BLOCK - 1
    if (kind >= LENGTHS.length) throw new InflateError('плохая длина')
    const length = LENGTHS[kind]! + readBits(input, LENGTH_BITS[kind]!)
    const far = readSymbol(input, distances)
    if (far >= DISTANCES.length) throw new InflateError('плохое расстояние')
    const distance = DISTANCES[far]! + readBits(input, DISTANCE_BITS[far]!)
    // A match can reach back only to the first byte written.
    if (distance > output.used) throw new InflateError('ссылка до начала')
    // Has to come before `bytes` is taken from the output, as it may put a larger array there.
    makeRoom(output, length)
    // Byte by byte: the source may run into what is being written.
    const { bytes, used } = output
    // After `ab`, distance 2 and length 5 write `ababa`.
    for (let to = used; to < used + length; to++) bytes[to] = bytes[to - distance]!
    output.used += length
  }
}

/** Expands a raw DEFLATE stream; a wrong `size` only costs time. */
export function inflateRaw(bytes: Uint8Array, size = 0): Uint8Array<ArrayBuffer> {
  const input = { bytes, at: 0, held: 0, heldBits: 0 }
  // Without a size it starts at four times the input, but no less than 1,024 bytes; the cap also
  // holds for a size that claims too much.
  const start = Math.min(size > 0 ? size : Math.max(1024, 4 * bytes.length), EXPORT_MAX_BYTES)
  const output = { bytes: new Uint8Array(start), used: 0 }
  let last = false
  while (!last) {
    last = readBits(input, 1) === 1
    const type = readBits(input, 2)
    if (type === 3) throw new InflateError('неизвестный блок')
    if (type === 0) {
      copyStored(input, output)
      continue
    }
    // `readCodes` moves the input past the description of the codes, right to where the block's
    // data begin.
    const { literals, distances } = type === 1 ? fixed : readCodes(input)
    expandBlock(input, output, literals, distances)
  }
  // The copy has the exact length and doesn't keep the larger buffer alive.
  return output.used === output.bytes.length ? output.bytes : output.bytes.slice(0, output.used)
}
