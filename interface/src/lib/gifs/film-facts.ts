// What the bytes of a GIF or film say of themselves.

export type SourceKind = 'gif' | 'webm' | 'mp4' | 'mov'

const textAt = (bytes: Uint8Array, at: number) => String.fromCharCode(...bytes.subarray(at, at + 4))
const viewOf = ({ buffer, byteOffset, byteLength }: Uint8Array) =>
  new DataView(buffer, byteOffset, byteLength)

/** Pictures lie in the same kind of file as films. */
const PICTURES = 'heic heix heim heis hevc hevx mif1 msf1 avif avis'.split(' ')

export function sniffGifSource(bytes: Uint8Array): SourceKind | null {
  if (bytes.length >= 6 && textAt(bytes, 0) === 'GIF8') return 'gif'
  if (bytes.length >= 4 && viewOf(bytes).getUint32(0) === 0x1a45dfa3) return 'webm'
  if (bytes.length < 12 || textAt(bytes, 4) !== 'ftyp') return null
  const brand = textAt(bytes, 8)
  if (PICTURES.includes(brand)) return null
  return brand === 'qt  ' ? 'mov' : 'mp4'
}

export function gifImageSize(bytes: Uint8Array): { width: number; height: number } | null {
  if (bytes.length < 10 || sniffGifSource(bytes) !== 'gif') return null
  const [width, height] = [viewOf(bytes).getUint16(6, true), viewOf(bytes).getUint16(8, true)]
  return width && height ? { width, height } : null
}

function durationAt(view: DataView, at: number): number | undefined {
  const long = view.byteLength > at + 4 && view.getUint8(at + 4) === 1
  if (at + (long ? 36 : 28) > view.byteLength) return undefined
  const timescale = view.getUint32(at + (long ? 24 : 16))
  const units = long ? Number(view.getBigUint64(at + 28)) : view.getUint32(at + 20)
  return timescale ? Math.round((units / timescale) * 1000) : undefined
}

/** Undefined where a track has no picture. */
function sizeAt(view: DataView, at: number): { width: number; height: number } | undefined {
  const long = view.byteLength > at + 4 && view.getUint8(at + 4) === 1
  const matrix = at + 8 + (long ? 32 : 20) + 16
  if (matrix + 44 > view.byteLength) return undefined
  const [width, height] = [matrix + 36, matrix + 40].map(place => view.getUint32(place) / 65_536)
  if (!width || !height || width < 1 || height < 1) return undefined
  const turned = view.getInt32(matrix) === 0 && Math.abs(view.getInt32(matrix + 4)) === 65_536
  const [across, down] = turned ? [height, width] : [width, height]
  return { width: Math.round(across), height: Math.round(down) }
}

/** Length and size of an MP4 or QuickTime film, as far as its boxes are whole. */
export function mp4Info(bytes: Uint8Array) {
  const view = viewOf(bytes)
  let durationMs: number | undefined
  let size: ReturnType<typeof sizeAt>
  for (let at = 4; at + 4 <= bytes.length && (durationMs === undefined || !size); at++) {
    // Its last letter first: a film has millions of bytes.
    if (bytes[at + 3] !== 0x64) continue
    const box = textAt(bytes, at)
    if (box === 'mvhd') durationMs ??= durationAt(view, at)
    if (box === 'tkhd') size ??= sizeAt(view, at)
  }
  return durationMs === undefined || !size ? null : { durationMs, ...size }
}
