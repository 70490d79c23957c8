import { lazyScreen } from '@/ui/kit/lazy-view'

// What readers say under the posts of a channel. `threads` has the comments of each post, kept up to date, `writing`
// what somebody is about to say there; both outlast the screen.

/** The route `comments/[id]`, and what opens over a chat beside the list. */
export const CommentsView = lazyScreen(async () => (await import('./CommentsView')).CommentsView)
