import type { Sticker } from '@/lib/messenger/areas/stickers'
import { customStickers as known } from './names'

// Stickers that people made: "u/" and the name of the picture, which the backend stores.

const CUSTOM = /^u\/[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/

export const isCustomSticker = (id?: string | null): boolean => CUSTOM.test(id ?? '')
export const customStickerId = (file: string) => `u/${file}`
export const customStickerFile = (id: string) => id.slice(2)

let urlOf: ((file: string) => string) | undefined

/** Where the backend has its pictures. */
export function setStickerUrlBuilder(build: (file: string) => string) {
  urlOf = build
}

export const stickerFileUrl = (file: string): string | undefined => urlOf?.(file)

/** From the person's own lists: these are newer than what was known. */
export function learnStickers(stickers: readonly Sticker[]) {
  for (const sticker of stickers) known.set(sticker.id, sticker)
}

/** From elsewhere: only what nobody knew. */
export const rememberStickers = (stickers: readonly Sticker[]) =>
  learnStickers(stickers.filter(({ id }) => !known.has(id)))

export const knownCustomSticker = (id: string): Sticker | undefined => known.get(id)

/** Address of its picture. One made a moment ago shows the person's own copy. */
export const customStickerUri = (id: string): string | undefined =>
  isCustomSticker(id) ? (known.get(id)?.uri ?? stickerFileUrl(customStickerFile(id))) : undefined
