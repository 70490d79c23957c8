import { lateAct } from '@/lib/late-code'
import { lazyView } from '@/ui/kit/lazy-view'
import type { startPostForward } from './forwarding'

// What can be done with a message or a chat: the menus, forwarding, pinning, deleting. Open chats have all of it by
// `chat-part`; other screens from which posts are forwarded show a `ForwardSheet`.

export const ForwardSheet = lazyView(async () => (await import('./ForwardSheet')).ForwardSheet)

/** Its sheet too: it would otherwise open by itself once the line is back. */
const forwarding = lateAct(async () => {
  const [forwarding] = await Promise.all([import('./forwarding'), import('./ForwardSheet')])
  ForwardSheet.warm()
  return forwarding
})

/** Asks for the chats that a channel's post goes to. */
export const forwardPost = (...given: Parameters<typeof startPostForward>) =>
  forwarding(({ startPostForward }) => startPostForward(...given))
