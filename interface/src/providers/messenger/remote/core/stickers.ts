import type { BackendClient } from '@/lib/backend/client'
import { setStickerUrlBuilder } from '@/lib/stickers/custom'

/** The bucket of people's own stickers; its links need no signature. */
export const STICKERS = 'stickers'

/** From now on messages show the stickers of this backend. */
export const showStickersOf = (db: BackendClient) =>
  setStickerUrlBuilder(file => db.storage.from(STICKERS).getPublicUrl(file).data.publicUrl)
