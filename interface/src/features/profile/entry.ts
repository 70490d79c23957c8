import { lazyScreen } from '@/ui/kit/lazy-view'

// How others see me. What is typed is sent together by a button; pictures and the name's colour are sent at once. Of each
// answer only what was sent is taken over, as several may be on their way.

export const ProfileScreen = lazyScreen(async () => (await import('./ProfileScreen')).ProfileScreen)

/** The mark under a name that a moderator grants: one's own, or with the parameter `c` a channel's. */
export const StatusScreen = lazyScreen(async () => (await import('./status/StatusScreen')).StatusScreen)
