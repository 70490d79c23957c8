/*
 * Joins reading, watching, sending and link cards into one messages api over the same remote, and
 * adds the opening of sealed attachments for media seen once.
 */
import type { MessagesApi } from '@/lib/messenger/areas/messages'
import type { Remote } from './core/remote'
import { openSealed } from './message/attachments'
import { history } from './message/history'
import { linkPreviews } from './message/link-preview'
import { watching } from './message/live'
import { sending } from './message/sending'

export const messages = (remote: Remote): MessagesApi => ({
  ...history(remote),
  ...watching(remote),
  ...sending(remote),
  ...linkPreviews(remote),
  viewOnceMedia: (_, attachment) => openSealed(remote, attachment),
})
