import { lazyView } from '@/ui/kit/lazy-view'

// Stickers, from the packs that everybody has to what was sent lately, and any emoji or sticker as a reaction.

export const StickerPanel = lazyView(async () => (await import('./StickerPanel')).StickerPanel)
export const ReactionPicker = lazyView(async () => (await import('./ReactionPicker')).ReactionPicker)
/** The pack of somebody's own sticker. */
export const PackSheet = lazyView(async () => (await import('./PackSheet')).PackSheet)
/** The stickers of a message, large. */
export const StickerPeek = lazyView(async () => (await import('./StickerPeek')).StickerPeek)
