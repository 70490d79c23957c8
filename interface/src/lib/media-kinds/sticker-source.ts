import { findSticker } from '@/lib/stickers/catalogue'

// Nobody makes stickers of their own yet.
const customStickerUri = (_id: string): string | undefined => undefined

/** Address of its picture. */
export const stickerSource = (id: string): string | undefined =>
  findSticker(id)?.source.uri ?? customStickerUri(id)
