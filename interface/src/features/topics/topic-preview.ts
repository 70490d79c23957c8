/*
 * Turns a topic into the little that its row shows: one character for the tile and a line about
 * the last message.
 */
import type { UiDictionary } from '@/i18n/dictionary'
import { stickerEmoji } from '@/lib/media-kinds/stickers'
import type { Topic } from '@/lib/messenger/areas/topics'
import { noticeWords, textWords } from '@/ui/chat-list/preview'

/** The first character of a topic's name, or "#". */
export const topicGlyph = ({ title }: Pick<Topic, 'title'>) =>
  [...(title ?? '').trim()][0]?.toUpperCase() ?? '#'

/** A topic's last message in a few words. */
export function topicPreview(topic: Topic, text: UiDictionary): string {
  const { chat, chats, topics } = text
  const { lastAt, lastBody, lastKind, lastNote, lastSender, lastMine = false } = topic
  if (!lastAt) return topics.empty
  // System notices and stickers are settled first, since their body isn't shown as plain words.
  if (lastKind === 'system')
    return noticeWords({ body: lastBody ?? '', mine: lastMine, senderName: lastSender ?? undefined }, text)
  if (lastKind === 'sticker') return stickerEmoji(lastBody ?? '') ?? chats.previewSticker
  const kinds: Record<string, string> = {
    image: chats.previewPhoto,
    video: lastNote ? chat.videoNote : chats.previewVideo,
    audio: chats.previewVoice,
    file: chats.previewFile,
  }
  const words = textWords({ body: lastBody ?? '', mine: lastMine }, text)
  // A photo with the caption "Hi" gives its label, " · " and "Hi". A kind without a label, such as
  // plain text, leaves just the words, with no dot.
  return [kinds[lastKind ?? ''], words].filter(Boolean).join(' · ')
}
