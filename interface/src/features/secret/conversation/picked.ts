import { drawPicture } from '@/lib/media/picture'
import { withoutPlace } from '@/lib/media/without-place'
import { FILE_LIMIT, FileTooLarge, type FileToSend } from '../engine/writing'

const QUALITY = 0.85

const bytesOf = async (file: Blob) => new Uint8Array(await file.arrayBuffer())

/** Drawn anew a photo keeps nothing of where and when it was taken. What can't be drawn goes as a file. */
async function readPhoto(file: File): Promise<FileToSend | null> {
  const drawn = await drawPicture(file, { quality: QUALITY }).catch(() => null)
  if (!drawn) return null
  const { blob, width, height } = drawn
  const name = file.name.replace(/\.\w+$/, '.jpg') || undefined
  return { bytes: await bytesOf(blob), kind: 'photo', mime: 'image/jpeg', name, width, height }
}

/** A picked file as it is sent; one that is too large isn't even read. */
export async function readPicked(file: File, kind: 'photo' | 'file'): Promise<FileToSend> {
  if (file.size > FILE_LIMIT) throw new FileTooLarge()
  const photo = kind === 'photo' ? await readPhoto(file) : null
  if (photo) return photo
  const mime = file.type || 'application/octet-stream'
  // Films have no other way into a secret chat, and some come without a type.
  const isFilm = mime.startsWith('video/') || /\.(mov|mp4|m4v)$/i.test(file.name)
  const sent = kind === 'photo' || isFilm ? await withoutPlace(file) : file
  return { bytes: await bytesOf(sent), kind: 'file', mime, name: file.name || undefined }
}
