import { dropPosts } from './feed'
import { dropTranslations } from './translations'

/** Nothing of deleted messages stays stored beside their chats. */
export function dropDeleted(messageIds: readonly string[]) {
  if (!messageIds.length) return
  dropTranslations(messageIds)
  dropPosts(messageIds)
}
