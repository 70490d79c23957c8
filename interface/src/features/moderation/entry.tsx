import { lazyScreen } from '@/ui/kit/lazy-view'

// Staff keep order here: they go through what people have reported, and act on people and chats. The server alone says
// who is staff, and wants a second factor for all of it. No menu leads here.

/** The route `mod`. */
export const ModerationScreen = lazyScreen(async () => (await import('./ModerationScreen')).ModerationScreen)
