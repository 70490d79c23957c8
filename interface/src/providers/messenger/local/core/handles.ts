import type { DemoConversation } from './records'
import type { DemoServices } from './services'

export const cleanHandle = (typed: string) => typed.trim().replace(/^@/, '').toLowerCase()

/** Gives the conversation an address that nobody else has. */
export function assignHandle(
  { state, outside }: Pick<DemoServices, 'state' | 'outside'>,
  conversation: DemoConversation,
  handle: string,
) {
  if (!/^[a-z][a-z0-9_]{3,19}$/.test(handle)) throw new Error('bad_handle')
  const others = [...state.conversations, ...outside].filter(({ id }) => id !== conversation.id)
  if (others.some(other => other.handle === handle)) throw new Error('handle_taken')
  conversation.handle = handle
}
