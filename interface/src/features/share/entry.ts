import { lazyScreen } from '@/ui/kit/lazy-view'

// What one part of the app hands to a chat: it lies in `lib/hand-off/shared`, a person picks the chat here, and the chat
// takes it in, once. Whoever has no chat yet keeps the items and opens `/share` with `again`.

/** The route `share`. */
export const ShareScreen = lazyScreen(async () => (await import('./picker/ShareScreen')).ShareScreen)
