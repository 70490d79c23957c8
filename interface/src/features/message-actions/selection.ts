import { haptics } from '@/lib/haptics'
import { isDraft } from '@/lib/messenger/ids'
import type { MessageView } from '@/lib/messenger/records/message'
import { entryId } from '@/lib/messenger/send-queue'
import type { ChatBody, ChatNow } from '@/ui/chat/chat-body'

export const isSelectable = ({ id, system }: MessageView) => !system && !isDraft(id)

/** In the order of the chat; those that have gone don't count. */
export const selectedIn = ({ selection, session }: Pick<ChatNow, 'selection' | 'session'>) =>
  selection ? session.messages.filter(({ id }) => selection.has(id)) : []

export function startSelection(body: ChatBody, { id }: MessageView) {
  haptics.select()
  // With the marks beside them, all texts get narrower and higher.
  body.list.current?.stay(entryId(id))
  body.set({ selection: new Set([id]) })
}

/** With the last one the selection ends. */
export function toggleSelected(body: ChatBody, id: string) {
  const { selection } = body.now()
  if (!selection) return
  haptics.select()
  const next = new Set(selection)
  if (!next.delete(id)) next.add(id)
  body.set({ selection: next.size ? next : null })
}
