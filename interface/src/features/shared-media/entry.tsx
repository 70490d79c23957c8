import { lazyScreen, lazyView } from '@/ui/kit/lazy-view'
import type { SectionProps } from './SharedMediaSection'

// What was shared in a chat: photos and films, files, links and recordings. It is found by reading the chat backwards,
// which marks nothing as read; all views of one chat share what has been read.

/** The route `media/[id]`. */
export const SharedMediaScreen = lazyScreen(
  async () => (await import('./SharedMediaScreen')).SharedMediaScreen,
)

/** The latest of it, for a profile. */
export const SharedMediaSection = lazyView<SectionProps>(
  async () => (await import('./SharedMediaSection')).SharedMediaSection,
)
