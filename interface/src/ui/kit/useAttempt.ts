import { useCallback, useRef, useState } from 'react'
import { useStartI18n } from '@/i18n/start'
import { type Failure, attempt as run } from '@/lib/attempt'

/** The title is "Error" unless given. */
export type Words = Partial<Failure> & {
  /** Shown as `busy` until it ends; another one with a mark does nothing meanwhile. */
  mark?: string
}

/** `attempt` of `lib/attempt` in the words of the app, and what of it is still running. */
export function useAttempt() {
  const { common } = useStartI18n().text
  const [busy, setBusy] = useState<string | null>(null)
  const running = useRef(false)

  const attempt = useCallback(
    async (
      work: () => unknown,
      { title = common.error, otherwise = common.retry, onRead, mark }: Words = {},
    ) => {
      const words = { title, otherwise, onRead }
      if (mark === undefined) return run(work, words)
      if (running.current) return false
      running.current = true
      setBusy(mark)
      const well = await run(work, words)
      running.current = false
      setBusy(null)
      return well
    },
    [common],
  )
  return { attempt, busy }
}
