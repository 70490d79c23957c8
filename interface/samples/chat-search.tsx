/*
 * Runs the chat search against a made-up backend. One search object is shared by the field and the
 * bar.
 */
import { useMemo } from 'react'
import { ChatSearchBar } from '@/features/chat-search/ChatSearchBar'
import { ChatSearchField } from '@/features/chat-search/ChatSearchField'
import { createSearch } from '@/features/chat-search/search'
import { pause } from '@/lib/timers'
import { Txt } from '@/ui/kit/Txt'
import css from './panel.module.css'

export const title = 'Searching a chat'

/**
 * Id and createdAt carry the same number, so ask can count on from a cursor.
 */
const hits = (from: number, count: number) =>
  Array.from({ length: count }, (_, n) => ({ id: `${from + n}`, createdAt: `${from + n}` }))

/**
 * Without a cursor it returns hits 0 to 49. With before "49" it returns 12 more, 50 to 61. The
 * pause comes first, so failures and empty results arrive late too.
 */
async function ask(query: string, before?: string) {
  await pause(600)
  if (query === 'fail') throw new Error('Failed to fetch')
  if (query === 'none') return []
  return before ? hits(Number(before) + 1, 12) : hits(0, 50)
}

export default function Searching() {
  // Memoized so that a render does not replace the search and lose its progress.
  const search = useMemo(() => createSearch(ask, () => {}), [])
  return (
    <div className={css.column}>
      <Txt tone="muted">Two pages are found, except for "none" and "fail".</Txt>
      <ChatSearchField search={search} onStop={search.reset} />
      <ChatSearchBar search={search} pad={12} edge={12} />
    </div>
  )
}
