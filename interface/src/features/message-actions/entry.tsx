import { lazyView } from '@/ui/kit/lazy-view'
import type { startPostForward } from './forwarding'

// What can be done with a message or a chat: the menus, forwarding, pinning, deleting. Open chats have all of it by
// `chat-part`; other screens from which posts are forwarded show a `ForwardSheet`.

export const ForwardSheet = lazyView(async () => (await import('./ForwardSheet')).ForwardSheet)

/** Asks for the chats that a channel's post goes to. */
export const forwardPost = async (...given: Parameters<typeof startPostForward>) =>
  (await import('./forwarding')).startPostForward(...given)
