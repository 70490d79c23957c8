import { lazyView } from '@/ui/kit/lazy-view'

/** The chat for panes: its large module loads when the first one opens. */
export const ChatView = lazyView(() => import('./ChatView').then(({ ChatView }) => ChatView))
