/*
 * Finds one line to name a post by: a sticker by its emoji and label, another post by its first
 * line that isn't blank, or else by its kind.
 */
import type { UiDictionary } from '@/i18n/dictionary'
import { stickerEmoji } from '@/lib/media-kinds/stickers'
import type { ChannelStats } from '@/lib/messenger/areas/channels'
import { plainText } from '@/lib/text/rich'
import { cardWords } from '@/ui/chat-list/preview'

export type TopPost = ChannelStats['top'][number]

/** The first line of a post, or what stands for one without words. */
export function titleOf(
  { kind, text, body }: Pick<TopPost, 'kind' | 'text' | 'body'>,
  dictionary: UiDictionary,
): string {
  const { chats } = dictionary
  if (kind === 'sticker') return `${stickerEmoji(text) ?? ''} ${chats.previewSticker}`.trim()
  const lines = (cardWords(body || text, dictionary) ?? plainText(body || text)).split('\n')
  const kinds: Record<string, string> = {
    image: chats.previewPhoto,
    audio: chats.previewVoice,
    video: chats.previewVideo,
    file: chats.previewFile,
  }
  // "\n Hello " gives "Hello". Without words an image gets the photo label, and a kind that isn't
  // in the table gets the dash.
  return lines.map(line => line.trim()).find(Boolean) ?? kinds[kind] ?? '—'
}
