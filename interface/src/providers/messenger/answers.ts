import { useEffect, useMemo, useState } from 'react'
import { errorText, wasCancelled } from '@/lib/errors/errors'
import { onAccountLeft } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import { later } from '@/lib/timers'
import { useMessenger } from './context'

type State<T> = {
  question: string | null
  list: readonly T[]
  /** Since the question, not only while it is asked. */
  waiting: boolean
  answered: boolean
  error: unknown
}

const start = { question: null, list: [], waiting: true, answered: false, error: null }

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
    const put = (change: Partial<State<T>>) => {
      if (latest) setState(known => ({ ...known, ...change }))
    }
    const done = { waiting: false, answered: true }
    const run = async () => {
      try {
        put({ ...done, list: await ask(api, question), error: null })
      } catch (error) {
        put({ ...done, list: [], error: wasCancelled(error) ? null : error })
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

  // A question that was just put has not reached the state yet, but whoever draws it already has to wait.
  const waiting = question !== null && (state.waiting || state.question !== question)
  return { ...state, waiting, reload: () => setTurn(last => last + 1) }
}

export const useErrorText = (error: unknown, fallback: string) =>
  useMemo(() => (error === null ? null : errorText(error, fallback)), [error, fallback])
