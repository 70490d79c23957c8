import type { Shot } from '@/lib/media/camera-asked'
import { isReadable } from '@/lib/media/pick'
import { openImage } from '@/lib/media/picture'
import { measureVideo, videoPoster } from '@/lib/media/video'
import { withoutPlace } from '@/lib/media/without-place'
import type { AlbumItem } from '@/lib/media-kinds/albums'
import { extOf, isVideoMime, MAX_UPLOAD_BYTES } from '@/lib/media-kinds/media-kinds'

/** For files that come without a type. */
const TYPES: Record<string, string> = {
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  jfif: 'image/jpeg',
  pjpeg: 'image/jpeg',
  pjp: 'image/jpeg',
  png: 'image/png',
  apng: 'image/apng',
  gif: 'image/gif',
  webp: 'image/webp',
  bmp: 'image/bmp',
  avif: 'image/avif',
  mp4: 'video/mp4',
  mov: 'video/quicktime',
}

export const typeOf = ({ type, name }: File) => type || TYPES[extOf(name)] || ''

const isPhoto = (file: File) => typeOf(file).startsWith('image/')

/** A dropped photo may be gone a second later. */
async function copyPhoto(shot: Shot): Promise<Shot> {
  const { file } = shot
  if (!isPhoto(file) || !(await isSendable(file))) return shot
  const bytes = await file.arrayBuffer().catch(() => null)
  return bytes ? { ...shot, file: new File([bytes], file.name, { type: typeOf(file) }) } : shot
}

/** Null: no `img` can show it. */
async function readPhoto(file: File): Promise<AlbumItem | null> {
  const uri = URL.createObjectURL(file)
  const image = await openImage(uri)
  if (image) return { uri, width: image.naturalWidth, height: image.naturalHeight }
  URL.revokeObjectURL(uri)
  return null
}

async function readFilm({ file, durationMs }: Shot): Promise<AlbumItem> {
  const uri = URL.createObjectURL(file)
  const found = await measureVideo(uri)
  const poster = (await videoPoster(uri)) ?? undefined
  const width = found.width || poster?.width || 0
  const height = found.height || poster?.height || 0
  const mime = typeOf(file).split(';')[0]!
  const video = { uri, mime, size: file.size, width, height, durationMs: durationMs ?? found.durationMs }
  return { uri, width, height, video: { ...video, poster, file } }
}

/** How the file service knows films. */
const [MP4, WEBM] = [0x66747970, 0x1a45dfa3]

/** Whatever else is named like a film would be refused as one. */
async function isFilm(file: File): Promise<boolean> {
  if (!isVideoMime(typeOf(file))) return false
  const head = new DataView(await file.slice(0, 8).arrayBuffer())
  return head.byteLength === 8 && (head.getUint32(4) === MP4 || head.getUint32(0) === WEBM)
}

export type Picked = {
  items: AlbumItem[]
  /** What can't be looked at before it is sent. */
  files: File[]
  refused: File[]
}

/** Neither empty, nor larger than anything that can be sent, nor gone from the disk. */
export const isSendable = async (file: File) =>
  file.size > 0 && file.size <= MAX_UPLOAD_BYTES && (await isReadable(file))

/** One after another: fifty photos at once would fill the memory. */
export async function readPicked(shots: readonly Shot[]): Promise<Picked> {
  const picked: Picked = { items: [], files: [], refused: [] }
  const copied: Shot[] = []
  for (const shot of shots) copied.push(await copyPhoto(shot))
  for (const shot of copied) {
    const { file, durationMs } = shot
    if (!(await isSendable(file))) picked.refused.push(file)
    // The camera's own films can be shown, whatever their type.
    else if (durationMs !== undefined || (await isFilm(file))) picked.items.push(await readFilm(shot))
    else {
      const photo = isPhoto(file) ? await readPhoto(file) : null
      if (photo) picked.items.push(photo)
      else picked.files.push(await withoutPlace(file))
    }
  }
  return picked
}
