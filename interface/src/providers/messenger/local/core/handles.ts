/*
 * Checks a handle and sets it on the conversation object; saving is left to the caller, and a
 * refused handle changes nothing.
 */
import { isHandle } from '@/lib/links/handle'
import type { DemoConversation } from './records'
import type { DemoServices } from './services'

/** Gives the conversation an address that nobody else has. */
export function assignHandle(
  { state, outside }: Pick<DemoServices, 'state' | 'outside'>,
  conversation: DemoConversation,
  handle: string,
) {
  if (!isHandle(handle)) throw new Error('bad_handle')
  // Without itself, so its present handle can be given again.
  const others = [...state.conversations, ...outside].filter(({ id }) => id !== conversation.id)
  if (others.some(other => other.handle === handle)) throw new Error('handle_taken')
  conversation.handle = handle
}
