import { onAccountLeft } from '@/lib/messenger/account-scope'
import type { MessageView } from '@/lib/messenger/records/message'

let post: MessageView | null = null
onAccountLeft(() => {
  post = null
})

/** For the screen of its comments, which then shows the post at once. */
export function rememberPost(message: MessageView) {
  post = message
}

export const peekPost = (id: string): MessageView | null => (post?.id === id ? post : null)
