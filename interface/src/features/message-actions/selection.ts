import { haptics } from '@/lib/haptics'
import { isDraft } from '@/lib/messenger/ids'
import { compareMessages } from '@/lib/messenger/message-order'
import type { MessageView } from '@/lib/messenger/records/message'
import { entryId } from '@/lib/messenger/send-queue'
import type { ChatBody } from '@/ui/chat/chat-body'
import { latestOf } from '@/ui/chat/message-now'

export const isSelectable = ({ id, system }: MessageView) => !system && !isDraft(id)

/** In the order of the chat; those that have gone don't count. */
export const selectedIn = (body: ChatBody): MessageView[] =>
  [...(body.now().selection?.values() ?? [])]
    .flatMap(message => latestOf(body, message) ?? [])
    .sort(compareMessages)

export const select = (body: ChatBody, messages: readonly MessageView[]) =>
  body.set({ selection: messages.length ? new Map(messages.map(message => [message.id, message])) : null })

export function startSelection(body: ChatBody, message: MessageView) {
  haptics.select()
  // With the marks beside them, all texts get narrower and higher.
  body.list.current?.stay(entryId(message.id))
  select(body, [message])
}

/** With the last one the selection ends. */
export function toggleSelected(body: ChatBody, message: MessageView) {
  const { selection } = body.now()
  if (!selection) return
  haptics.select()
  const others = [...selection.values()].filter(({ id }) => id !== message.id)
  select(body, selection.has(message.id) ? others : [...others, message])
}
