import type { PreviewMessagesProps } from '@/ui/chat-list/ChatPreview'
import { lazyView } from '@/ui/kit/lazy-view'

// A look into a chat that counts as no visit: nobody learns of it, and nothing is marked as read.

/** For a `ChatPreview`. */
export const PreviewMessages = lazyView<PreviewMessagesProps>(
  async () => (await import('./PreviewMessages')).PreviewMessages,
)
