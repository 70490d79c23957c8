import { lazyView } from '@/ui/kit/lazy-view'

// How groups and channels begin.

/** The route `new-channel`. */
export const ChannelForm = lazyView(async () => (await import('./ChannelForm')).ChannelForm)

/** The route `new-group`. */
export const GroupForm = lazyView(async () => (await import('./GroupForm')).GroupForm)
