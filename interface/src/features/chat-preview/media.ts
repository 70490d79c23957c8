/*
 * Decides what the chat preview shows of a message: its media where that is allowed, and a line of
 * words where it is not. `peekMedia` and `peekWords` judge the same message separately, and the
 * caller uses the words when there is no media. `peekSizes` turns the size of the card into one
 * width for all pictures and a height for each.
 */
import type { UiDictionary } from '@/i18n/dictionary'
import type { Formatter } from '@/i18n/format'
import { isVideoNote, mediaLabel } from '@/lib/media-kinds/media-kinds'
import { photosOf } from '@/lib/media-kinds/photos'
import { stickerEmoji } from '@/lib/media-kinds/stickers'
import type { Attachment, MessageView } from '@/lib/messenger/records/message'
import { shownText } from '@/lib/reactions/objectionable'
import { plainText } from '@/lib/text/rich'
import { textWords } from '@/ui/chat-list/preview'

export type PeekMedia =
  | { kind: 'sticker' }
  | { kind: 'photos'; photos: Attachment[] }
  | { kind: 'video'; video: Attachment; round: boolean }

/** What a message shows beside its words: nothing until the chat is known to be unprotected. */
export function peekMedia(message: MessageView, isProtected: boolean | null): PeekMedia | null {
  const { system, viewOnce, sticker, attachment } = message
  if (isProtected !== false || system || viewOnce) return null
  // Asked before photos and videos, so a sticker that has an attachment too stays a sticker.
  if (sticker) return { kind: 'sticker' }
  const photos = photosOf(message)
  if (photos.length) return { kind: 'photos', photos }
  if (attachment?.kind !== 'video') return null
  return { kind: 'video', video: attachment, round: isVideoNote(attachment) }
}

/** A message without its media, in words. */
export function peekWords(message: MessageView, text: UiDictionary, format: Formatter): string {
  const { body, mine, sticker, viewOnce } = message
  if (sticker) return stickerEmoji(body) || message.stickerEmoji || text.chats.previewSticker
  const label = mediaLabel(message, text, format)
  // A message with no media label is plain text. If that is empty too, it says that media is
  // loading where some is missing.
  if (!label) return textWords(message, text) || (message.mediaMissing ? text.chat.mediaLoading : '')
  // For a message that can be seen once the notice replaces the caption, so the body is not given
  // away.
  const more = viewOnce ? text.vanish.viewOnce : shownText(plainText(body), mine)
  return [label, more].filter(Boolean).join(' · ')
}

const WIDEST = 260
const NO_SHAPE = 4 / 3

/** How large pictures are in a card of this size. */
export function peekSizes(card: { width: number; height: number }) {
  const width = Math.min(WIDEST, Math.round(0.66 * card.width))
  const highest = Math.round(0.6 * card.height)
  return {
    width,
    heightOf({ width: w, height: h }: Pick<Attachment, 'width' | 'height'>) {
      // A missing or zero side falls back to 4:3, which also avoids dividing by zero. Other shapes
      // are held between 0.8 and 1.8, so a 4000 × 1000 picture is treated as 1.8 and not 4.
      const shape = w && h ? Math.min(1.8, Math.max(0.8, w / h)) : NO_SHAPE
      return Math.min(highest, Math.round(width / shape))
    },
  }
}
