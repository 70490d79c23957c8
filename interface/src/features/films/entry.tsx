import { lazyView } from '@/ui/kit/lazy-view'

// Films and GIFs in messages, and the player over the whole window.

export const VideoViewer = lazyView(async () => (await import('./VideoViewer')).VideoViewer)
/** A GIF by itself, outside of a chat's messages. */
export const GifBubble = lazyView(async () => (await import('./GifBubble')).GifBubble)
