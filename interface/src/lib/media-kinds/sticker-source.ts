import { findSticker } from '@/lib/stickers/catalogue'
import { customStickerUri } from '@/lib/stickers/custom'

/** Address of its picture. */
export const stickerSource = (id: string): string | undefined =>
  findSticker(id)?.source.uri ?? customStickerUri(id)
