import { useMemo } from 'react'
import type { MessengerApi } from '@/lib/messenger/api'
import { hasWords, searchForm } from '@/lib/text/search-form'
import { useAnswers } from '@/providers/messenger/answers'

const find = (api: MessengerApi, query: string) => api.searchChannels(query)

/** Public channels for a search text, from two characters on. */
export function useFoundChannels(query: string) {
  const words = query.trim().replace(/^@/, '')
  const { list, waiting } = useAnswers(words.length < 2 ? null : words, 250, find)
  return useMemo(() => {
    if (!waiting) return list
    // Of what an older text found, only what fits this one too.
    const wanted = searchForm(words)
    return list.filter(({ title, handle }) => hasWords(`${title} ${handle}`, wanted))
  }, [list, waiting, words])
}
