import { lazyScreen } from '@/ui/kit/lazy-view'

// What waits for its time: posts that readers suggest to a channel, posts that its admins have planned, and one's own
// messages for later. The backend sends them; these screens show and change what is waiting.

export const QueueScreen = lazyScreen(async () => (await import('./QueueScreen')).QueueScreen)
export const SuggestScreen = lazyScreen(async () => (await import('./SuggestScreen')).SuggestScreen)
export const ScheduledScreen = lazyScreen(async () => (await import('./ScheduledScreen')).ScheduledScreen)
