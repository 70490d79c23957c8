import { drawPicture } from '@/lib/media/picture'
import type { VideoToSend } from '@/lib/messenger/records/outgoing'
import { download } from './download'
import { gifBase } from './host'
import type { GifItem } from './search'

const MOST_BYTES = 15 * 2 ** 20
const POSTER_QUALITY = 0.8
/** Before the ids of found GIFs, in what names them over several sends. */
const FOUND = 'giphy:'

export class GifDownloadError extends Error {
  override name = 'GifDownloadError'
  constructor() {
    super('gif_download')
  }
}

export function gifUpload({ id, mp4, mp4Bytes, width, height, still, preview }: GifItem): VideoToSend {
  return {
    uri: mp4,
    mime: 'video/mp4',
    width,
    height,
    durationMs: 0,
    size: mp4Bytes,
    poster: still ? { uri: still, width, height } : undefined,
    previewUrl: preview,
    gif: true,
    reuseKey: FOUND + id,
  }
}

/** And not one of the person's own. */
export const isFoundGif = (video?: VideoToSend) => video?.reuseKey?.startsWith(FOUND) === true

const isElsewhere = (uri: string) => uri.startsWith('https:') || uri.startsWith(`${gifBase()}/`)

async function bytesAt(address: string, signal?: AbortSignal): Promise<Blob> {
  const bytes = await download(address, signal)
  signal?.throwIfAborted()
  if (!bytes?.size || bytes.size > MOST_BYTES) throw new GifDownloadError()
  return bytes
}

const localCopy = (file: Blob) => ({ uri: URL.createObjectURL(file), size: file.size, file })

/** Still pictures come as GIFs, and no film takes those. */
async function downloadPoster(address: string, signal?: AbortSignal): Promise<Blob> {
  return (await drawPicture(await bytesAt(address, signal), { quality: POSTER_QUALITY })).blob
}

/** Copies a found GIF into the page, so that it can be uploaded. */
export async function fetchGif(video: VideoToSend, signal?: AbortSignal): Promise<VideoToSend> {
  if (!isElsewhere(video.uri)) return video
  const { poster } = video
  const far = poster && isElsewhere(poster.uri)
  const [clip, still] = await Promise.all([
    bytesAt(video.uri, signal),
    far ? downloadPoster(poster.uri, signal).catch(() => null) : null,
  ])
  const shown = far ? still && { ...poster, ...localCopy(still) } : poster
  return { ...video, ...localCopy(clip), poster: shown ?? undefined }
}
