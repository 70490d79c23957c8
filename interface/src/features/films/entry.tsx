import { lazySheet, lazyView } from '@/ui/kit/lazy-view'

// Films and GIFs in messages, and the player over the whole window.

export const VideoViewer = lazySheet(
  async () => (await import('./VideoViewer')).VideoViewer,
  ({ film, onClose }) => film && onClose,
)
/** A GIF by itself, outside of a chat's messages. */
export const GifBubble = lazyView(async () => (await import('./GifBubble')).GifBubble)
