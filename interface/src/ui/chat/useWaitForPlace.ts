import { useEffect, useState } from 'react'
import { later } from '@/lib/timers'
import type { ChatSession } from '@/providers/messenger/chat/session'
import { useChatListActions } from '@/providers/messenger/chat-list/chat-list'

const LONGEST_MS = 1000

/**
 * Whether stored messages have to wait: with unread ones the chat may open elsewhere than at its end, and nobody is to
 * see it jump there. On a bad line it opens all the same.
 */
export function useWaitForPlace(id: string, { entryReadAt }: ChatSession): boolean {
  const { rowOf } = useChatListActions()
  const [waits, setWaits] = useState(() => (rowOf(id)?.unread ?? 0) > 0)
  useEffect(() => (waits ? later(LONGEST_MS, () => setWaits(false)) : undefined), [waits])
  return waits && entryReadAt === undefined
}
