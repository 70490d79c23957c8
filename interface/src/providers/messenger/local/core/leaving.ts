import { ME } from './records'
import type { DemoServices } from './services'

/** I can join again as long as this page lives; the messages stay for it. */
export function leaveConversation(
  { state, outside, conversationOf, roleOf, persist }: DemoServices,
  id: string,
) {
  const left = conversationOf(id)
  if (!left) return
  if (roleOf(left, ME) === 'owner') throw new Error('owner_cannot_leave')
  state.conversations = state.conversations.filter(conversation => conversation !== left)
  const known = outside.findIndex(conversation => conversation.id === id)
  const stranger = { ...left, memberIds: left.memberIds.filter(member => member !== ME) }
  outside.splice(known < 0 ? outside.length : known, known < 0 ? 0 : 1, stranger)
  persist()
}
