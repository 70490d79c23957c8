import { useCallback, useMemo } from 'react'
import type { MessengerApi } from '@/lib/messenger/api'
import type { ChatRange } from '@/lib/messenger/areas/folders'
import { useAnswers } from './answers'
import { useContactNames, withHitNames } from './contact-names'

/** Messages of all chats or of a range, from two characters on. `error` says why there are none. */
export function useMessageSearch(query: string, range?: ChatRange) {
  const findMessages = useCallback(
    (api: MessengerApi, query: string) => api.searchMessages(query, range),
    [range],
  )
  const names = useContactNames()
  const words = query.trim()
  const { list, waiting, error, reload } = useAnswers(words.length < 2 ? null : words, 300, findMessages)
  const hits = useMemo(() => withHitNames(list, names), [list, names])
  return { hits, searching: waiting, error, reload }
}
