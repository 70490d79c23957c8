import { customStickers, namedStickers } from '@/lib/stickers/names'

/** The emoji that stands for a sticker in lists and quotes. */
export const stickerEmoji = (id: string): string | undefined =>
  (namedStickers().get(id) ?? customStickers.get(id))?.emoji
