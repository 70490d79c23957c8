import { lazySheet } from '@/ui/kit/lazy-view'

// Stickers, from the packs that everybody has to what was sent lately, and any emoji or sticker as a reaction.

export const StickerPanel = lazySheet(
  async () => (await import('./StickerPanel')).StickerPanel,
  ({ onClose }) => onClose,
)
export const ReactionPicker = lazySheet(async () => (await import('./ReactionPicker')).ReactionPicker)
/** The pack of somebody's own sticker. */
export const PackSheet = lazySheet(
  async () => (await import('./PackSheet')).PackSheet,
  ({ stickerId, onClose }) => stickerId !== null && onClose,
)
/** The stickers of a message, large. */
export const StickerPeek = lazySheet(
  async () => (await import('./StickerPeek')).StickerPeek,
  ({ stickers, onClose }) => stickers && onClose,
)
