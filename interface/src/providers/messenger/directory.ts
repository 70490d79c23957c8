import { useMemo } from 'react'
import { useI18n } from '@/i18n/i18n'
import type { MessengerApi } from '@/lib/messenger/api'
import { useAnswers, useErrorText } from './answers'
import { useContactNames, withPeopleNames } from './contact-names'

const findPeople = (api: MessengerApi, query: string) => api.searchPeople(query)

/** People one may write to; all of them for an empty query. */
export function useDirectory(query: string) {
  const { text } = useI18n()
  const names = useContactNames()
  const { list, waiting, error, reload } = useAnswers(query, query ? 260 : 0, findPeople)
  const people = useMemo(() => withPeopleNames(list, names), [list, names])
  return { people, loading: waiting, error: useErrorText(error, text.people.loadFailed), reload }
}
