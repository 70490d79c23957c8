import { isSideways } from './exif'

type Size = { width: number; height: number }

/** A larger picture of a stranger, however few bytes it has, would keep the page from everything else. */
export const MOST_POINTS = 16_000_000

const ascii = (bytes: Uint8Array, at: number, length: number) =>
  String.fromCharCode(...bytes.subarray(at, at + length))

const positive = (width: number, height: number): Size | null =>
  width > 0 && height > 0 ? { width, height } : null

function webpSize(view: DataView, bytes: Uint8Array): Size | null {
  const low = (at: number) => view.getUint16(at, true) & 0x3fff
  const long = (at: number) => 1 + (view.getUint32(at, true) & 0xffffff)
  switch (ascii(bytes, 12, 4)) {
    case 'VP8X':
      return { width: long(24), height: 1 + (view.getUint16(27, true) | (bytes[29]! << 16)) }
    case 'VP8 ':
      return { width: low(26), height: low(28) }
    case 'VP8L': {
      const both = view.getUint32(21, true)
      return { width: 1 + (both & 0x3fff), height: 1 + ((both >> 14) & 0x3fff) }
    }
    default:
      return null
  }
}

/** These markers have no length after them. */
const isBare = (marker: number) => marker === 0xd8 || marker === 0x01 || (marker >= 0xd0 && marker <= 0xd7)

const startsFrame = (marker: number) =>
  marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)

/** As it is shown: many cameras store a photo lying on its side. */
function jpegSize(view: DataView, bytes: Uint8Array): Size | null {
  let sideways = false
  for (let at = 2; at + 9 < view.byteLength; ) {
    const marker = view.getUint8(at + 1)
    if (view.getUint8(at) !== 0xff || marker === 0xff) at += 1
    else if (isBare(marker)) at += 2
    else if (startsFrame(marker)) {
      const [width, height] = [view.getUint16(at + 7), view.getUint16(at + 5)]
      return sideways ? positive(height, width) : positive(width, height)
    } else {
      if (marker === 0xe1 && ascii(bytes, at + 4, 4) === 'Exif') sideways = isSideways(bytes, at + 10)
      at += 2 + view.getUint16(at + 2)
    }
  }
  return null
}

/** With its first picture, as some are larger than what they say of the whole. */
function gifSize(view: DataView): Size {
  const size = { width: view.getUint16(6, true), height: view.getUint16(8, true) }
  const colours = (packed: number) => (packed & 0x80 ? 3 * 2 ** ((packed & 7) + 1) : 0)
  let at = 13 + colours(view.getUint8(10))
  while (at + 9 < view.byteLength && view.getUint8(at) === 0x21) {
    at += 2
    while (at < view.byteLength && view.getUint8(at)) at += 1 + view.getUint8(at)
    at += 1
  }
  if (at + 9 > view.byteLength || view.getUint8(at) !== 0x2c) return size
  const [left, top, width, height] = [1, 3, 5, 7].map(n => view.getUint16(at + n, true)) as [
    number,
    number,
    number,
    number,
  ]
  return { width: Math.max(size.width, left + width), height: Math.max(size.height, top + height) }
}

/** The largest of the pictures in the file: one may be put together of others. */
function avifSize(view: DataView, bytes: Uint8Array): Size | null {
  let size: Size | null = null
  for (let at = 12; at + 16 <= bytes.length; at++) {
    if (bytes[at] !== 0x69 || ascii(bytes, at, 4) !== 'ispe' || view.getUint32(at - 4) !== 20) continue
    const [width, height] = [view.getUint32(at + 8), view.getUint32(at + 12)]
    if (!size || width * height > size.width * size.height) size = positive(width, height)
  }
  return size
}

/** Whatever its name says. */
export const isPicture = (bytes: Uint8Array) =>
  /^(\xff\xd8\xff|\x89PNG|GIF8|RIFF.{4}WEBP|.{4}ftyp(hei|hevc|mif1|msf1|avif))/s.test(ascii(bytes, 0, 12))

/** By the first bytes of a picture; null when they don't tell. */
export function imageSize(bytes: Uint8Array): Size | null {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const { length } = bytes
  if (length > 24 && ascii(bytes, 0, 4) === '\x89PNG') return positive(view.getInt32(16), view.getInt32(20))
  if (length > 10 && ascii(bytes, 0, 3) === 'GIF') return gifSize(view)
  if (length > 30 && ascii(bytes, 0, 2) === 'RI' && ascii(bytes, 8, 2) === 'WE') return webpSize(view, bytes)
  if (length > 4 && view.getUint16(0) === 0xffd8) return jpegSize(view, bytes)
  if (length > 26 && ascii(bytes, 0, 2) === 'BM')
    return positive(view.getInt32(18, true), Math.abs(view.getInt32(22, true)))
  if (length > 16 && ascii(bytes, 4, 4) === 'ftyp') return avifSize(view, bytes)
  return null
}

/** Of a picture whose sides can't be read, false. */
export function isTooLarge(bytes: Uint8Array, longestSide = Number.POSITIVE_INFINITY): boolean {
  const { width, height } = imageSize(bytes) ?? { width: 0, height: 0 }
  return width * height > MOST_POINTS || Math.max(width, height) > longestSide
}
