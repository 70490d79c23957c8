import { useEffect, useMemo, useState } from 'react'
import { errorText, wasCancelled } from '@/lib/errors/errors'
import { onAccountLeft } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import { onNetworkBack } from '@/lib/net-wake'
import { later } from '@/lib/timers'
import { useMessenger } from './context'

type State<T> = {
  question: string | null
  /** Answers this question, which may be an earlier one. */
  list: readonly T[]
  listOf: string | null
  /** Since the question, not only while it is asked. */
  waiting: boolean
  answered: boolean
  error: unknown
}

const start = { question: null, list: [], listOf: null, waiting: true, answered: false, error: null }

/** What the messenger answers to the latest question, once nobody has changed it for a while; null asks nothing. */
export function useAnswers<T>(
  question: string | null,
  pauseMs: number,
  ask: (api: MessengerApi, question: string) => Promise<T[]>,
) {
  const api = useMessenger()
  const [state, setState] = useState<State<T>>(start)
  const [turn, setTurn] = useState(0)

  // biome-ignore lint/correctness/useExhaustiveDependencies: each turn asks again
  useEffect(() => {
    if (question === null) {
      setState({ ...start, waiting: false })
      return
    }
    let latest = true
    const put = (change: Partial<State<T>> | ((known: State<T>) => Partial<State<T>>)) => {
      if (latest)
        setState(known => ({ ...known, ...(typeof change === 'function' ? change(known) : change) }))
    }
    const done = { waiting: false, answered: true }
    const run = async () => {
      try {
        put({ ...done, list: await ask(api, question), listOf: question, error: null })
      } catch (error) {
        const failed = { ...done, error: wasCancelled(error) ? null : error }
        // What was known of the same question is worth more than nothing.
        put(({ list, listOf }) => ({ ...failed, listOf: question, list: listOf === question ? list : [] }))
      }
    }
    put({ question, waiting: true })
    const stop = pauseMs ? later(pauseMs, run) : void run()
    // Screens stay when the account changes, and its own messenger comes only after it.
    const stopForgetting = onAccountLeft(() => {
      latest = false
      setState(start)
    })
    return () => {
      latest = false
      stop?.()
      stopForgetting()
    }
  }, [api, question, pauseMs, ask, turn])

  const failed = state.error !== null
  useEffect(() => (failed ? onNetworkBack(() => setTurn(last => last + 1)) : undefined), [failed])

  // A question that was just put has not reached the state yet, but whoever draws it already has to wait.
  const waiting = question !== null && (state.waiting || state.question !== question)
  return { ...state, waiting, reload: () => setTurn(last => last + 1) }
}

export const useErrorText = (error: unknown, fallback: string) =>
  useMemo(() => (error === null ? null : errorText(error, fallback)), [error, fallback])
