import type { Attachment, MessageView } from '@/lib/messenger/records/message'

/** 1 GiB: the largest file that can be sent. */
export const MAX_UPLOAD_BYTES = 2 ** 30

export const VIDEO_MIMES = ['video/mp4', 'video/quicktime']

/** Only its name tells a video note and a GIF from another video: these, with ".mp4". */
export const VIDEO_NOTE_NAME = 'velmo-video-note'
export const GIF_NAME = 'velmo-gif'

const MUSIC: Record<string, string> = {
  mp3: 'audio/mpeg',
  m4a: 'audio/mp4',
  aac: 'audio/aac',
  wav: 'audio/wav',
  ogg: 'audio/ogg',
  oga: 'audio/ogg',
  opus: 'audio/ogg',
  flac: 'audio/flac',
}

const NO_EXTENSION = 'bin'

/** In lower case; "bin" where there is none. */
export const extOf = (name: string): string =>
  /\.([a-z\d]{1,8})$/i.exec(name.trim())?.[1]?.toLowerCase() ?? NO_EXTENSION

export const isVideoMime = (mime: string) =>
  VIDEO_MIMES.includes((mime.split(';')[0] ?? '').trim().toLowerCase())

type Named = Pick<Attachment, 'kind' | 'name'>

const isVideoNamed = (marker: string) => {
  const named = new RegExp(`^${marker}(\\.[a-z\\d]{1,8})?$`, 'i')
  return ({ kind, name }: Named) => kind === 'video' && named.test(name ?? '')
}

export const isVideoNote = isVideoNamed(VIDEO_NOTE_NAME)
export const isGif = isVideoNamed(GIF_NAME)

const isAudio = (mime: string) => /^audio\//i.test(mime)

export const isMusicFile = (name: string, mime = '') =>
  (isAudio(mime) && !/^audio\/(x-)?midi?\b/i.test(mime)) || Object.hasOwn(MUSIC, extOf(name))

export function isPlayableVideoFile(name: string, mime = '') {
  const extension = extOf(name)
  if (extension === NO_EXTENSION) return /^video\/(mp4|quicktime|x-m4v)\b/i.test(mime)
  return ['mp4', 'm4v', 'mov'].includes(extension)
}

export function musicExt(name: string): string {
  const extension = extOf(name)
  return Object.hasOwn(MUSIC, extension) ? extension : 'mp3'
}

export const musicMime = (name: string, mime = ''): string => (isAudio(mime) ? mime : MUSIC[musicExt(name)]!)

/** Also before its answers are read. */
export const isPoll = ({ poll }: Pick<MessageView, 'poll'>) => poll !== undefined

/** The few texts that a label needs, so that this layer knows no dictionary. */
type MediaTexts = {
  chat: { voiceMessage: string; videoNote: string; gif: string; photo: string }
  chats: { previewVideo: string; previewFile: string }
}

/** What a message without words shows in one line: "Photo", "3 photos", "File · plan.pdf". */
export function mediaLabel(
  message: Pick<MessageView, 'attachment' | 'attachments'>,
  { chat, chats }: MediaTexts,
  format: { photos(count: number): string },
): string {
  const all = message.attachments?.length ? message.attachments : [message.attachment]
  const first = all[0]
  switch (first?.kind) {
    case undefined:
      return ''
    case 'audio':
      return chat.voiceMessage
    case 'video':
      if (isVideoNote(first)) return chat.videoNote
      return isGif(first) ? chat.gif : chats.previewVideo
    case 'file':
      return first.name ? `${chats.previewFile} · ${first.name}` : chats.previewFile
    default: {
      const photos = all.filter(attachment => attachment?.kind === 'image').length
      return photos > 1 ? format.photos(photos) : chat.photo
    }
  }
}
