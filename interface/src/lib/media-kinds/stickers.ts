type CatalogueSticker = { id: string; emoji: string; source: string }
type CustomSticker = { id: string; emoji: string; uri: string }

// Nobody knows a sticker until the catalogue is here: its own three lookups replace these.
const findSticker = (_id: string): CatalogueSticker | undefined => undefined
const knownCustomSticker = (_id: string): CustomSticker | undefined => undefined
const customStickerUri = (_id: string): string | undefined => undefined

/** The emoji that stands for a sticker in lists and quotes. */
export const stickerEmoji = (id: string): string | undefined =>
  (findSticker(id) ?? knownCustomSticker(id))?.emoji

/** Address of its picture. */
export const stickerSource = (id: string): string | undefined =>
  findSticker(id)?.source ?? customStickerUri(id)
