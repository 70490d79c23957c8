import { namedStickers } from '@/lib/stickers/names'

// Nobody makes stickers of their own yet.
const knownCustomSticker = (_id: string): { emoji: string } | undefined => undefined

/** The emoji that stands for a sticker in lists and quotes. */
export const stickerEmoji = (id: string): string | undefined =>
  (namedStickers().get(id) ?? knownCustomSticker(id))?.emoji
