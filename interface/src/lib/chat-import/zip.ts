/*
 * Reads zip archives in pieces through an `ImportSource`, so a large one need not be in memory
 * whole. `readZipEntries` looks for the end record in the file's tail, follows it to the directory
 * and makes a `ZipEntry` of each file there. `readZipEntry` then takes such an entry with the same
 * source, checks its local header and unpacks it. Sizes and offsets come from the archive and may
 * be wrong, so lengths are cut to the file's end and held to limits before the large reads.
 */
import { EXPORT_MAX_BYTES, ImportFileError } from './file-error'
import { inflateRaw } from './inflate'
import type { ImportSource } from './records'
import { utf8 } from './text'

export type ZipEntry = {
  name: string
  /** 0 stored, 8 deflated. */
  method: number
  compressed: number
  /** As declared, which may be wrong. */
  size: number
  /** Where its local header stands. */
  offset: number
  encrypted: boolean
}

/** A person reads the words for its code. */
export class ZipError extends Error {
  constructor(
    message: string,
    readonly code: 'archive_broken' | 'archive_locked' = 'archive_broken',
  ) {
    super(message)
  }
}

const LOCAL_HEADER = 0x04034b50
const DIRECTORY_ENTRY = 0x02014b50
const DIRECTORY_END = 0x06054b50
const ZIP64_END = 0x06064b50
const ZIP64_LOCATOR = 0x07064b50
const ZIP64_SIZES = 1

/** What a field of 32 bits holds when its value stands in a longer one. */
const ELSEWHERE = 0xffffffff

const END_SIZE = 22
const LONGEST_COMMENT = 0xffff

/**
 * The offset and length matter for a `subarray`: without them the view would begin at the start of
 * the whole buffer.
 */
const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)

const startsWith = (view: DataView, signature: number) =>
  view.byteLength >= 4 && view.getUint32(0, true) === signature

/**
 * Exact up to 2 ** 53; a larger value is rounded, but it lies far beyond the end of a real file
 * anyway.
 */
const long = (view: DataView, at: number) => Number(view.getBigUint64(at, true))

/**
 * How much of a range the file really has: of 30 bytes at 90 in a file of 100 it is 10, and past
 * the end it is 0.
 */
const within = (source: ImportSource, offset: number, length: number) =>
  Math.min(length, Math.max(0, source.size - offset))

/** By the first four bytes of a file. */
export const isZip = ([p, k, third = 0, fourth = 0]: Uint8Array) =>
  p === 0x50 && k === 0x4b && [3, 5].includes(third) && [4, 6].includes(fourth)

async function findDirectory(source: ImportSource) {
  const length = Math.min(source.size, END_SIZE + LONGEST_COMMENT)
  const tail = viewOf(await source.read(source.size - length, length))
  // Searches backwards from the last place where a record fits, as a comment of unknown length may
  // follow it. In a file of under 22 bytes `end` starts negative and the loop doesn't run.
  let end = tail.byteLength - END_SIZE
  while (end >= 0 && tail.getUint32(end, true) !== DIRECTORY_END) end--
  if (end < 0) throw new ZipError('нет оглавления zip')
  const found = {
    count: tail.getUint16(end + 10, true),
    size: tail.getUint32(end + 12, true),
    offset: tail.getUint32(end + 16, true),
  }
  // The zip64 locator takes 20 bytes and stands right before the end record. When it or the record
  // it points to isn't there, the short numbers are used as they are.
  const locator = end - 20
  const isLong = found.count === 0xffff || found.size === ELSEWHERE || found.offset === ELSEWHERE
  if (!isLong || locator < 0 || tail.getUint32(locator, true) !== ZIP64_LOCATOR) return found
  const longEnd = viewOf(await source.read(long(tail, locator + 8), 56))
  if (longEnd.byteLength < 56 || !startsWith(longEnd, ZIP64_END)) return found
  return { count: long(longEnd, 32), size: long(longEnd, 40), offset: long(longEnd, 48) }
}

/** Takes the values that are too long for their fields from the entry's extra blocks. */
function readLongValues(entry: ZipEntry, extra: DataView) {
  for (let at = 0; at + 4 <= extra.byteLength; ) {
    const id = extra.getUint16(at, true)
    let value = at + 4
    // `at` moves to the next block before this one is read, so `continue` can't get stuck and
    // `value` has a bound.
    at = value + extra.getUint16(at + 2, true)
    if (id !== ZIP64_SIZES) continue
    // The order is the format's, and a block holds only the values whose fields are full. If only
    // `offset` is, its value comes first in the block: the other two are passed over without
    // moving `value`.
    for (const field of ['size', 'compressed', 'offset'] as const) {
      if (entry[field] !== ELSEWHERE || value + 8 > Math.min(at, extra.byteLength)) continue
      entry[field] = long(extra, value)
      value += 8
    }
  }
}

/** The files of the archive; only its end is read. */
export async function readZipEntries(source: ImportSource): Promise<ZipEntry[]> {
  const { count, size, offset } = await findDirectory(source)
  const length = within(source, offset, size)
  if (length > EXPORT_MAX_BYTES) throw new ZipError('битое оглавление zip')
  const directory = await source.read(offset, length)
  const entries: ZipEntry[] = []
  // Ends at the declared count or where no fixed part of 46 bytes is left, so too high a count
  // does no harm and a directory cut short ends the list without an error.
  for (let at = 0, read = 0; read < count && at + 46 <= directory.length; read++) {
    const view = viewOf(directory.subarray(at))
    if (!startsWith(view, DIRECTORY_ENTRY)) throw new ZipError('битое оглавление zip')
    // Name, extra blocks and comment follow the fixed part in this order. With `at` 0, a name of 9
    // bytes and 28 extra ones, the extra blocks begin at 55 and the comment at 83.
    const extra = at + 46 + view.getUint16(28, true)
    const comment = extra + view.getUint16(30, true)
    const entry = {
      name: utf8(directory.subarray(at + 46, extra)),
      method: view.getUint16(10, true),
      compressed: view.getUint32(20, true),
      size: view.getUint32(24, true),
      offset: view.getUint32(42, true),
      encrypted: (view.getUint16(8, true) & 1) === 1,
    }
    readLongValues(entry, viewOf(directory.subarray(extra, comment)))
    // Folders have names that end in a slash; they are left out but still count towards `count`.
    if (!entry.name.endsWith('/')) entries.push(entry)
    at = comment + view.getUint16(32, true)
  }
  return entries
}

export async function readZipEntry(source: ImportSource, entry: ZipEntry): Promise<Uint8Array<ArrayBuffer>> {
  if (entry.encrypted) throw new ZipError('архив зашифрован', 'archive_locked')
  const header = viewOf(await source.read(entry.offset, 30))
  if (header.byteLength < 30 || !startsWith(header, LOCAL_HEADER)) throw new ZipError('битая запись zip')
  if (entry.method !== 0 && entry.method !== 8) throw new ZipError(`сжатие ${entry.method} не поддерживается`)
  // The local header has its own lengths of name and extra blocks, which may differ from the
  // directory's, so the start of the contents can't be worked out from the entry alone.
  const start = entry.offset + 30 + header.getUint16(26, true) + header.getUint16(28, true)
  const compressed = within(source, start, entry.compressed)
  if (entry.method === 0) {
    if (compressed > EXPORT_MAX_BYTES) throw new ImportFileError('import_too_big')
    return source.read(start, compressed)
  }
  // However clumsily it was packed, an entry that is small enough ends within twice the bytes.
  const packed = await source.read(start, Math.min(compressed, 2 * EXPORT_MAX_BYTES))
  return inflateRaw(packed, entry.size)
}
