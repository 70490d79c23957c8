import { useMemo } from 'react'
import type { MessengerApi } from '@/lib/messenger/api'
import { useAnswers } from './answers'
import { useContactNames, withHitNames } from './contact-names'

const findMessages = (api: MessengerApi, query: string) => api.searchMessages(query)

/** Messages of all chats, from two characters on. `error` says why there are none. */
export function useMessageSearch(query: string) {
  const names = useContactNames()
  const words = query.trim()
  const { list, waiting, error, reload } = useAnswers(words.length < 2 ? null : words, 300, findMessages)
  const hits = useMemo(() => withHitNames(list, names), [list, names])
  return { hits, searching: waiting, error, reload }
}
