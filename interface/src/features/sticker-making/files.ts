import { drawPicture, openImage } from '@/lib/media/picture'
import type { StickerFile } from '@/lib/messenger/areas/stickers'
import { request } from '@/lib/net/request'
import type { EditorSource } from './sources'

const STICKER_SIDE = 512
export const STICKER_MAX_BYTES = 2 * 1024 * 1024
/** More than this is lost on a sticker. */
const TOOLS_SIDE = 2048

export class StickerFileError extends Error {
  override name = 'StickerFileError'
  constructor(readonly reason: 'too_big' | 'bad_file') {
    super(reason)
  }
}

/** What a sticker's file is, by its first bytes; null: none that can be one. */
export function sniffSticker(bytes: Uint8Array): string | null {
  const text = (start: number, end: number) => String.fromCharCode(...bytes.subarray(start, end))
  if (text(0, 4) === 'GIF8') return 'image/gif'
  if (text(0, 4) === '\x89PNG') return 'image/png'
  return text(0, 4) === 'RIFF' && text(8, 12) === 'WEBP' ? 'image/webp' : null
}

const bytesOf = async (blob: Blob) => new Uint8Array(await blob.arrayBuffer())

export type Still = { uri: string; mime: string | null }

/** The picture as the sticker tools take it: no larger than they need, and of a kind that they read. */
export async function stillForTools({ uri, mime }: EditorSource): Promise<Still> {
  const image = await openImage(uri)
  if (!image) throw new StickerFileError('bad_file')
  const known = ['image/jpeg', 'image/png', 'image/webp'].includes(mime ?? '')
  if (known && Math.max(image.naturalWidth, image.naturalHeight) <= TOOLS_SIDE) return { uri, mime }
  const type = mime === 'image/png' || mime === 'image/webp' ? 'image/png' : 'image/jpeg'
  const { blob } = await drawPicture(uri, { side: TOOLS_SIDE, quality: 0.9, type })
  return { uri: URL.createObjectURL(blob), mime: type }
}

export function dropStill(still: Still, source: EditorSource) {
  if (still.uri !== source.uri) URL.revokeObjectURL(still.uri)
}

function finished(bytes: Uint8Array<ArrayBuffer>, mime: string): StickerFile {
  if (bytes.length > STICKER_MAX_BYTES) throw new StickerFileError('too_big')
  // Its sticker shows it until the page is left.
  const uri = URL.createObjectURL(new Blob([bytes], { type: mime }))
  return { bytes, mime, uri, animated: mime === 'image/gif' }
}

/** A sticker made here, without the tools: the whole picture in the square, and a GIF as it is. */
export async function prepareSticker({ uri, animated, fileSize }: EditorSource): Promise<StickerFile> {
  if (animated) {
    if (fileSize > STICKER_MAX_BYTES) throw new StickerFileError('too_big')
    const bytes = await bytesOf(await (await request(uri)).blob())
    if (sniffSticker(bytes) === 'image/gif') return finished(bytes, 'image/gif')
  }
  const work = { side: STICKER_SIDE, quality: 0.85, type: 'image/webp' } as const
  const drawn = await drawPicture(uri, work).catch(() => {
    throw new StickerFileError('bad_file')
  })
  const bytes = await bytesOf(drawn.blob)
  const mime = sniffSticker(bytes)
  if (!mime || mime === 'image/gif') throw new StickerFileError('bad_file')
  return finished(bytes, mime)
}
