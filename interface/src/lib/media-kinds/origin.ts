import type { MessageView } from '@/lib/messenger/records/message'

type Forwarded = Pick<MessageView, 'forwardedFrom' | 'forwardedName'>
type Written = Forwarded & Pick<MessageView, 'imported' | 'senderId'>

/** A copy names an account, or a name alone where its author has none here: an empty one where they have left. */
export const isForwarded = ({ forwardedFrom, forwardedName }: Forwarded) =>
  Boolean(forwardedFrom) || typeof forwardedName === 'string'

/**
 * The account whose words a message has, if they have one. What an import says that others wrote nobody has proved: it
 * leads to no account.
 */
export function firstAuthor(message: Written): string | null {
  const { forwardedFrom, imported, senderId } = message
  if (isForwarded(message)) return forwardedFrom ?? null
  return (!imported || imported.as === senderId) && senderId ? senderId : null
}
