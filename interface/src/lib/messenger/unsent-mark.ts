import { useSyncExternalStore } from 'react'
import { readChatKey } from './ids'
import { UNSENT, unsentChanges } from './send-queue'

/** For a chat's row in the list: something of it is on its way, or was not sent. */
export function useUnsentMark(chatId: string): 'pending' | 'failed' | null {
  const read = () => {
    const own = [...UNSENT.values()].filter(({ chatKey }) => readChatKey(chatKey).conversationId === chatId)
    if (own.some(({ message }) => message.status === 'failed')) return 'failed'
    return own.length ? 'pending' : null
  }
  return useSyncExternalStore(unsentChanges.subscribe, read, read)
}
