import { lazyScreen } from '@/ui/kit/lazy-view'

// How groups and channels begin.

/** The route `new-channel`. */
export const ChannelForm = lazyScreen(async () => (await import('./ChannelForm')).ChannelForm)

/** The route `new-group`. */
export const GroupForm = lazyScreen(async () => (await import('./GroupForm')).GroupForm)
