import { useMemo } from 'react'
import { useI18n } from '@/i18n/i18n'
import type { MessengerApi } from '@/lib/messenger/api'
import type { Person } from '@/lib/messenger/records/person'
import { hasWords, searchForm } from '@/lib/text/search-form'
import { useAnswers, useErrorText } from './answers'
import { useContactNames, withPeopleNames } from './contact-names'

const findPeople = (api: MessengerApi, query: string) => api.searchPeople(query)

/** People one may write to; all of them for an empty query. */
export function useDirectory(query: string) {
  const { text } = useI18n()
  const names = useContactNames()
  const { list, listOf, waiting, error, reload } = useAnswers(query, query ? 260 : 0, findPeople)
  const people = useMemo(() => {
    // Of what an older text found, only what fits this one too.
    const words = searchForm(query.trim()).replace(/^@/, '')
    const fits = ({ id, displayName, velmoId }: Person) =>
      hasWords(`${displayName} ${velmoId} ${names[id] ?? ''}`, words)
    return withPeopleNames(listOf === query ? list : list.filter(fits), names)
  }, [list, listOf, names, query])
  return { people, loading: waiting, error: useErrorText(error, text.people.loadFailed), reload }
}
