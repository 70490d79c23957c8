import type { VideoToSend } from '@/lib/messenger/records/outgoing'

export class GifDownloadError extends Error {
  override name = 'GifDownloadError'
  constructor() {
    super('gif_download')
  }
}

/** Copies a GIF from its address, so that it can be uploaded. Nothing finds GIFs yet. */
export async function fetchGif(_video: VideoToSend, _signal?: AbortSignal): Promise<VideoToSend> {
  throw new GifDownloadError()
}
