import type { PhotoPreview, PhotoToSend, VideoToSend } from '@/lib/messenger/records/outgoing'

// What uploads to a backend need. There is none yet: each answers what its callers do without it.

/** The file service has refused something. `db`: the backend's own code. Nothing throws it yet. */
export class FilesError extends Error {
  override name = 'FilesError'
  constructor(
    readonly code: string,
    readonly status = 0,
    readonly db?: string,
  ) {
    super(code)
  }
}

export class GifDownloadError extends Error {
  override name = 'GifDownloadError'
  constructor() {
    super('gif_download')
  }
}

/** A small picture to show before the photo itself; null: the photo goes out without one. */
export const makePreview = async (
  _photo: Pick<PhotoToSend, 'uri' | 'width' | 'height'>,
): Promise<PhotoPreview | null> => null

/** The same media's earlier upload, or null. */
export const sentMedia = (
  _ownerId: string,
  _reuseKey: string | undefined,
): { object: string; poster: string | null } | null => null

/** Copies a GIF from its address, so that it can be uploaded. */
export async function fetchGif(_video: VideoToSend, _signal?: AbortSignal): Promise<VideoToSend> {
  throw new GifDownloadError()
}
