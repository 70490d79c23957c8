import { useEffect, useState } from 'react'
import { haptics } from '@/lib/haptics'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import { setSelectMode } from '@/providers/messenger/select-mode'

/** Selecting chats to do one thing with all of them. `shown` are the chats of the list as it stands. */
export function useSelection(shown: readonly ConversationRow[]) {
  /** Null: nothing is being selected. */
  const [ids, setIds] = useState<ReadonlySet<string> | null>(null)
  const on = ids !== null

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
    end: () => setIds(null),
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
