import { lazyScreen } from '@/ui/kit/lazy-view'
import { ComingRows } from '@/ui/kit/Skeleton'

let loadParts: () => Promise<unknown> = async () => {}

/** From where the chats of panes get what the features add to them. */
export function provideChatParts(load: typeof loadParts) {
  loadParts = load
}

/** The chat for panes: its large module loads when the first one opens. */
export const ChatView = lazyScreen(async () => {
  const [{ ChatView }] = await Promise.all([import('./ChatView'), loadParts()])
  return ChatView
}, ComingRows)
