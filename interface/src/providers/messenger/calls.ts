/*
 * Reads the calls once the hook is mounted, puts contact names on them, and gives those left
 * without a title a general one.
 */
import { useMemo } from 'react'
import { useI18n } from '@/i18n/i18n'
import type { MessengerApi } from '@/lib/messenger/api'
import { useAnswers, useErrorText } from './answers'
import { useContactNames, withCallNames } from './contact-names'

/**
 * Kept outside the hook: useAnswers asks again whenever this function is a new one.
 */
const readCalls = (api: MessengerApi) => api.listCalls()

export function useCalls() {
  const { text } = useI18n()
  const names = useContactNames()
  const { list, answered, error, reload } = useAnswers('', 0, readCalls)
  const { peerGone } = text.chat
  const calls = useMemo(
    () => withCallNames(list, names).map(call => (call.title ? call : { ...call, title: peerGone })),
    [list, names, peerGone],
  )
  return { calls, loading: !answered, error: useErrorText(error, text.calls.loadFailed), reload }
}
