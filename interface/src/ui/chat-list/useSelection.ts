import { useEffect, useState } from 'react'
import { haptics } from '@/lib/haptics'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import { setSelectMode } from '@/providers/messenger/select-mode'
import { useEscapeSteps } from '@/router/back'

/** Selecting chats to do one thing with all of them. `shown` are the chats of the list as it stands. */
export function useSelection(shown: readonly ConversationRow[]) {
  /** Null: nothing is being selected. */
  const [ids, setIds] = useState<ReadonlySet<string> | null>(null)
  const on = ids !== null
  const end = () => {
    setIds(null)
    return true
  }
  // Or Escape would close the chat beside the list.
  useEscapeSteps([end], on)

  useEffect(() => {
    setSelectMode(on)
    return () => setSelectMode(false)
  }, [on])

  return {
    on,
    ids,
    shown,
    // What a search or another tab hides is left alone.
    chosen: shown.filter(({ id }) => ids?.has(id)),
    start: (chatId: string) => setIds(new Set([chatId])),
    end,
    toggle(chatId: string) {
      haptics.tap()
      setIds(before => {
        const next = new Set(before)
        if (!next.delete(chatId)) next.add(chatId)
        return next
      })
    },
  }
}

export type Selection = ReturnType<typeof useSelection>
