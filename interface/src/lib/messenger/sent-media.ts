import { GIF_NAME, VIDEO_NOTE_NAME } from '@/lib/media-kinds/media-kinds'
import type { Attachment } from './records/message'
import type { VideoToSend } from './records/outgoing'

/** A video as its message shows it before a server has it; the name tells notes and GIFs apart. */
export function attachmentOfVideo(video: VideoToSend): Attachment {
  const { uri, mime, width, height, durationMs, size, poster, previewUrl, note, gif } = video
  const name = note ? VIDEO_NOTE_NAME : gif ? GIF_NAME : undefined
  return {
    kind: 'video',
    url: uri,
    mime,
    width,
    height,
    durationMs,
    size,
    posterUrl: poster?.uri,
    ...(previewUrl && { previewUrl }),
    ...(name && { name: `${name}.mp4` }),
  }
}
