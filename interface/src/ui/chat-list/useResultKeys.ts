import { type RefObject, useEffect, useEffectEvent, useState } from 'react'
import { onSearchKey, type SearchKey } from '@/lib/desk-bus'
import type { ChatListEntry } from '@/lib/messenger/chat-filter'
import { focusFirst } from '@/ui/kit/TabStop'
import { openEntry, type RowActions } from './EntryList'

type Search = { query: string; searching: boolean; entries: readonly ChatListEntry[] }

/** From the search field: Enter opens the first result, also one that is still on its way, and Down leads into them. */
export function useResultKeys(
  { query, searching, entries }: Search,
  on: RowActions,
  list: RefObject<HTMLElement | null>,
) {
  const first = entries.find(({ kind }) => kind !== 'label')
  const [awaited, wait] = useState<string | null>(null)
  const hear = useEffectEvent((key: SearchKey) => {
    if (key === 'list') focusFirst(list.current)
    else if (query.trim()) wait(query)
  })
  useEffect(() => onSearchKey(key => hear(key)), [])

  const settle = useEffectEvent(() => {
    if (awaited === null || (awaited === query && !first && searching)) return
    wait(null)
    if (awaited !== query || !first) return
    // From there the keyboard goes into the chat, and comes back when that closes.
    focusFirst(list.current)
    openEntry(first, on)
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: they change what the person waits for
  useEffect(() => settle(), [awaited, query, first, searching])
}
