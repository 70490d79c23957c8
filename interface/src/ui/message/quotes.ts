/*
 * Turns a message into the short forms used where the whole bubble isn't drawn: a label for its
 * media, one line of text and a small picture. The line falls back on the label when there are no
 * words to quote. All three look at the first attachment or the photos, and treat a sticker before
 * either, because its body is an id and not text.
 */
import type { UiDictionary } from '@/i18n/dictionary'
import { isVideoNote } from '@/lib/media-kinds/media-kinds'
import { attachmentsOf, photoCount, photosOf } from '@/lib/media-kinds/photos'
import { stickerSource } from '@/lib/media-kinds/sticker-source'
import { stickerEmoji } from '@/lib/media-kinds/stickers'
import type { Attachment, MessageView } from '@/lib/messenger/records/message'
import { noticePreview } from '@/lib/messenger/service-notices'
import { plainText } from '@/lib/text/rich'
import { textWords } from '@/ui/chat-list/preview'
import { bubbleKind, isCard } from './bubble-kind'

type PhotosText = (count: number) => string

/** Names what a message shows besides words: "🐱 Sticker", "3 photos", "plan.pdf". */
export function mediaLabel(message: MessageView, text: UiDictionary, photos: PhotosText): string | null {
  const { chat, chats } = text
  if (message.sticker) {
    // The emoji found by id goes first; the one carried by the message serves when the lookup
    // gives none.
    const emoji = stickerEmoji(message.body) ?? message.stickerEmoji
    return emoji ? `${emoji} ${chats.previewSticker}` : chats.previewSticker
  }
  const [first] = attachmentsOf(message)
  if (first?.kind === 'audio') return chat.voiceMessage
  if (first?.kind === 'video') return isVideoNote(first) ? chat.videoNote : chat.videoTitle
  // An empty name falls back to the title as well, hence `||` and not `??`.
  if (first?.kind === 'file') return first.name || chat.fileTitle
  const count = photoCount(message)
  if (count > 1) return photos(count)
  return count === 1 ? chat.photo : null
}

/** A message in one line, for replies and pickers. */
export function quoteLine(message: MessageView, text: UiDictionary, photos: PhotosText): string {
  const { body, system, sticker } = message
  if (system) {
    const notice = noticePreview(body)
    return notice ? text.vanish[notice] : text.chat.joinQuote
  }
  // A sticker's body must not reach the text branches, or its id would be quoted.
  if (!sticker) {
    if (isCard(bubbleKind(message))) return textWords(message, text)
    if (body.trim()) return plainText(body)
  }
  // Null means nothing to name; an empty line is left unless the media is marked missing.
  return mediaLabel(message, text, photos) ?? (message.mediaMissing ? text.chat.mediaLoading : '')
}

export type QuoteThumb =
  | { kind: 'sticker'; source: string }
  | { kind: 'photo'; photo: Attachment }
  | { kind: 'poster'; uri: string; round: boolean }

/** The small picture beside that line. */
export function quoteThumb(message: MessageView): QuoteThumb | null {
  // Comes before every other check, so that a picture meant for one viewing never shows in a
  // quote.
  if (message.viewOnce) return null
  if (message.sticker) {
    const source = stickerSource(message.body)
    return source ? { kind: 'sticker', source } : null
  }
  const [photo] = photosOf(message)
  if (photo) return { kind: 'photo', photo }
  const [first] = attachmentsOf(message)
  // A video without a poster gets no thumb, nor does a voice message or a file.
  if (first?.kind !== 'video' || !first.posterUrl) return null
  return { kind: 'poster', uri: first.posterUrl, round: isVideoNote(first) }
}
