import { Inflate } from 'fflate'

export type ZipIndexEntry = {
  /** Its path in the archive. */
  name: string
  /** Unpacked, in bytes. */
  size: number
  packed: number
  dir: boolean
  encrypted: boolean
}

/** How it is packed, and where. */
type Listed = { entry: ZipIndexEntry; method: number; at: number }

const END = 0x06054b50
const ENTRY = 0x02014b50
const LOCAL = 0x04034b50
const END_BYTES = 22
const ENTRY_BYTES = 46
const LONGEST_COMMENT = 65_535
/** Packed bytes at a time: what comes out of them can be a thousand times as much. */
const STEP = 16_384

const notZip = () => new Error('not_zip')

const viewOf = ({ buffer, byteOffset, byteLength }: Uint8Array) =>
  new DataView(buffer, byteOffset, byteLength)

function endOf(view: DataView): number {
  const last = view.byteLength - END_BYTES
  for (let at = last; at >= Math.max(0, last - LONGEST_COMMENT); at--)
    if (view.getUint32(at, true) === END) return at
  throw notZip()
}

/** Many programs write UTF-8 without saying so. */
function nameIn(bytes: Uint8Array, isUtf8: boolean): string {
  try {
    return new TextDecoder('utf-8', { fatal: !isUtf8 }).decode(bytes)
  } catch {
    let name = ''
    for (const byte of bytes) name += String.fromCharCode(byte)
    return name
  }
}

function listed(data: Uint8Array): Listed[] {
  const view = viewOf(data)
  const end = endOf(view)
  const found: Listed[] = []
  let at = view.getUint32(end + 16, true)
  for (let left = view.getUint16(end + 10, true); left > 0; left--) {
    if (at + ENTRY_BYTES > data.length || view.getUint32(at, true) !== ENTRY) break
    const flags = view.getUint16(at + 8, true)
    const from = at + ENTRY_BYTES
    const to = from + view.getUint16(at + 28, true)
    const name = nameIn(data.subarray(from, to), (flags & 0x0800) !== 0)
    const entry = {
      name,
      size: view.getUint32(at + 24, true),
      packed: view.getUint32(at + 20, true),
      dir: name.endsWith('/'),
      encrypted: (flags & 1) !== 0,
    }
    found.push({ entry, method: view.getUint16(at + 10, true), at: view.getUint32(at + 42, true) })
    at = to + view.getUint16(at + 30, true) + view.getUint16(at + 32, true)
  }
  return found
}

/** What an archive holds, in its own order. */
export const readZipIndex = (data: Uint8Array): ZipIndexEntry[] => listed(data).map(({ entry }) => entry)

/** Never more than it said it would be: a small archive can hold more than any memory. */
function inflate(packed: Uint8Array, size: number): Uint8Array<ArrayBuffer> {
  const whole = new Uint8Array(size)
  let at = 0
  const inflater = new Inflate(piece => {
    if (at + piece.length > size) throw notZip()
    whole.set(piece, at)
    at += piece.length
  })
  for (let from = 0; from < packed.length; from += STEP)
    inflater.push(packed.subarray(from, from + STEP), from + STEP >= packed.length)
  if (at < size) throw notZip()
  return whole
}

/** Null: there is none of that name. `size` tells it from others of the same name, which may hold more. */
export function readZipEntry(data: Uint8Array, name: string, size?: number): Uint8Array<ArrayBuffer> | null {
  const found = listed(data).find(
    ({ entry }) => entry.name === name && (size === undefined || entry.size === size),
  )
  if (!found) return null
  const { entry, method, at } = found
  const view = viewOf(data)
  if (at + 30 > data.length || view.getUint32(at, true) !== LOCAL) throw notZip()
  const from = at + 30 + view.getUint16(at + 26, true) + view.getUint16(at + 28, true)
  const packed = data.subarray(from, from + entry.packed)
  if (method === 8) return inflate(packed, entry.size)
  if (method !== 0 || packed.length !== entry.size) throw notZip()
  return packed.slice()
}
