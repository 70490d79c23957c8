/*
 * Prepares a film that a person wants to keep. downloadForSave makes a source out of a film from a
 * chat; prepareMyGif takes a probed one and, as needsClip decides, either keeps the picked file or
 * has the sticker tools cut a piece. Both ways end in the same GifToSave, with a poster if one
 * could be had. Object URLs made on the way are handed on with the result and not revoked here.
 */
import { liveFileUrl } from '@/lib/backend/files'
import { makeGifClip, StickerToolsError, stickerToolsAvailable } from '@/lib/backend/sticker-tools'
import { mp4HasSound } from '@/lib/media/mp4-sound'
import type { TrimWindow } from '@/lib/media/trim'
import { videoPoster } from '@/lib/media/video'
import { withoutPlace } from '@/lib/media/without-place'
import type { GifToSave } from '@/lib/messenger/areas/gifs'
import type { Attachment } from '@/lib/messenger/records/message'
import { download } from './download'
import { MY_GIF_MAX_BYTES, MY_GIF_MAX_MS } from './mine'
import { type GifSource, MyGifError, needsClip, type ProbedGif } from './source'

async function pictured({ uri, file }: { uri: string; file: Blob }) {
  return { poster: { uri, bytes: new Uint8Array(await file.arrayBuffer()) }, posterFile: file }
}

const local = (file: Blob) => ({ file, uri: URL.createObjectURL(file) })

/** Goes up as it was picked, but for the place where it was taken. */
async function asItIs({ kind, width, height, durationMs, bytes: picked }: ProbedGif): Promise<GifToSave> {
  // Any kind but "mov" is labelled MP4, so needsClip has to send other kinds, such as WebM, to
  // cutOf.
  const mime = kind === 'mov' ? 'video/quicktime' : 'video/mp4'
  const { file, uri } = local(await withoutPlace(new Blob([picked], { type: mime })))
  // Read from the file that withoutPlace returned, not from the picked bytes, so that bytes and
  // file agree and neither brings the place back.
  const bytes = new Uint8Array(await file.arrayBuffer())
  // A film without a readable poster is still kept; its size then falls back to 1 by 1 if the
  // probe found none.
  const found = await videoPoster(uri, file).catch(() => null)
  return {
    bytes,
    mime,
    uri,
    file,
    width: width || found?.width || 1,
    height: height || found?.height || 1,
    durationMs,
    sound: mp4HasSound(bytes) === true,
    ...(found && (await pictured(found))),
  }
}

/**
 * Codes of the tools that are not listed here are reported as "offline".
 */
const REASONS: Record<string, MyGifError['reason']> = {
  too_big: 'too_big',
  bad_media: 'bad_file',
  too_short: 'too_short',
}

/** A piece of it, made by the tools. */
async function cutOf({ source, width, height }: ProbedGif, cut: TrimWindow): Promise<GifToSave> {
  if (!stickerToolsAvailable()) throw new MyGifError('offline')
  // Only errors of the tools are translated; others are thrown on unchanged.
  const clip = await makeGifClip(source, cut).catch(error => {
    throw error instanceof StickerToolsError ? new MyGifError(REASONS[error.code] ?? 'offline') : error
  })
  if (clip.bytes.length > MY_GIF_MAX_BYTES) throw new MyGifError('too_big')
  const mime = 'video/mp4'
  return {
    bytes: clip.bytes,
    mime,
    ...local(new Blob([clip.bytes], { type: mime })),
    width: clip.width || width || 1,
    height: clip.height || height || 1,
    durationMs: Math.min(clip.ms, MY_GIF_MAX_MS),
    sound: clip.sound,
    ...(clip.poster && (await pictured(local(new Blob([clip.poster], { type: 'image/jpeg' }))))),
  }
}

/** The file to keep: the picked one where it fits, else the chosen piece of it. */
export const prepareMyGif = (gif: ProbedGif, cut: TrimWindow): Promise<GifToSave> =>
  needsClip(gif, cut) ? cutOf(gif, cut) : asItIs(gif)

type Film = Pick<Attachment, 'url' | 'mime' | 'size' | 'width' | 'height' | 'durationMs'>

/** A film of a chat, with its bytes. */
export async function downloadForSave({ url, size, ...facts }: Film): Promise<GifSource> {
  // Drops null and undefined facts but keeps zeros.
  const known = Object.fromEntries(Object.entries(facts).filter(([, value]) => value != null))
  // Anything but a web address, such as a blob URL, is used as it stands, with no download and no
  // size check here.
  if (!/^https?:/.test(url)) return { ...known, uri: url, size: size ?? undefined }
  // If no live address can be had, the given one is tried.
  const address = (await liveFileUrl(url).catch(() => null)) ?? url
  const file = await download(address)
  if (!file) throw new MyGifError('download')
  if (file.size > MY_GIF_MAX_BYTES) throw new MyGifError('too_big')
  return { ...known, uri: URL.createObjectURL(file), size: file.size, file }
}
