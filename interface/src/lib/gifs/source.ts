/*
 * Loads a picked film or GIF whole into memory, tells its kind from its bytes rather than from the
 * type it claims, and gathers its dimensions and length. What the bytes say comes first, what the
 * caller said second, and measuring the film is the last resort. The result feeds `needsClip`,
 * which decides whether the file can be kept as it is.
 */
import type { TrimWindow } from '@/lib/media/trim'
import { measureVideo } from '@/lib/media/video'
import { request } from '@/lib/net/request'
import { gifImageSize, mp4Info, type SourceKind, sniffGifSource } from './film-facts'
import { MY_GIF_LATEST_END_MS, MY_GIF_MAX_BYTES } from './mine'

const SOURCE_MAX_BYTES = 25 * 2 ** 20

/** Why a GIF can't be kept. */
export class MyGifError extends Error {
  override name = 'MyGifError'
  constructor(readonly reason: 'too_big' | 'bad_file' | 'offline' | 'too_short' | 'download') {
    super(reason)
  }
}

/** A film or GIF that was picked or comes from a chat. */
export type GifSource = {
  uri: string
  mime?: string | null
  size?: number
  width?: number
  height?: number
  durationMs?: number
  file?: Blob
}

export type ProbedGif = {
  source: GifSource
  kind: SourceKind
  size: number
  width: number
  height: number
  /** 0: nobody knows. */
  durationMs: number
  bytes: Uint8Array<ArrayBuffer>
}

async function read({ uri, file }: GifSource): Promise<Uint8Array<ArrayBuffer>> {
  try {
    const body = file ?? (await request(uri))
    return new Uint8Array(await body.arrayBuffer())
  } catch {
    throw new MyGifError('bad_file')
  }
}

export async function probeGifSource(source: GifSource): Promise<ProbedGif> {
  // The claimed size spares reading a file that is too big; it may be absent or wrong, so the real
  // length is checked again after reading.
  if ((source.size ?? 0) > SOURCE_MAX_BYTES) throw new MyGifError('too_big')
  const bytes = await read(source)
  if (bytes.length > SOURCE_MAX_BYTES) throw new MyGifError('too_big')
  const kind = sniffGifSource(bytes)
  if (!kind) throw new MyGifError('bad_file')
  let { width = 0, height = 0, durationMs = 0 } = source
  const info = kind === 'mp4' || kind === 'mov' ? mp4Info(bytes) : null
  // A GIF is measured from its bytes even if the caller gave dimensions; an mp4 or mov only when
  // one of them is absent or 0.
  const size = kind === 'gif' ? gifImageSize(bytes) : !width || !height ? info : null
  if (size) ({ width, height } = size)
  durationMs = info?.durationMs || durationMs
  // A GIF may go on with 0, since `needsClip` returns true for that kind before it looks at the
  // length.
  if (!durationMs && kind !== 'gif') durationMs = (await measureVideo(source.uri)).durationMs
  return { source, kind, size: bytes.length, width, height, durationMs, bytes }
}

/** Whether it must be cut or turned into another kind of file before it can be kept. */
export function needsClip({ kind, size, durationMs }: ProbedGif, cut?: TrimWindow): boolean {
  if (kind !== 'mp4' && kind !== 'mov') return true
  if (size <= 0 || size > MY_GIF_MAX_BYTES) return true
  if (durationMs <= 0 || durationMs > MY_GIF_LATEST_END_MS) return true
  // Small differences don't count as a cut: of 10,000 ms from the start, 9.9 s pass as the whole
  // film, while 9.8 s fall below 9,850 and need a clip.
  return cut !== undefined && (cut.start > 0.05 || cut.length * 1000 < durationMs - 150)
}
