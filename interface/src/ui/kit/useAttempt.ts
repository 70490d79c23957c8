import { useCallback, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { notice } from '@/lib/dialogs'
import { errorText } from '@/lib/errors/errors'
import { areaEpoch } from '@/lib/messenger/account-scope'

export type Words = {
  /** Over the error's text; "Error" unless given, and an empty one leaves the text alone. */
  title?: string
  /** In place of an error's text that nobody could read. */
  otherwise?: string
  /** Shown as `busy` until it ends; another one with a mark does nothing meanwhile. */
  mark?: string
}

/**
 * `attempt` runs what may fail and tells the person when it does; it answers whether all went well. What fails for an
 * account that was left meanwhile stays unsaid.
 */
export function useAttempt() {
  const { common } = useI18n().text
  const [busy, setBusy] = useState<string | null>(null)
  const running = useRef<string>(undefined)

  const attempt = useCallback(
    async (work: () => unknown, { title = common.error, otherwise = common.retry, mark }: Words = {}) => {
      if (mark !== undefined) {
        if (running.current !== undefined) return false
        running.current = mark
        setBusy(mark)
      }
      const epoch = areaEpoch()
      try {
        await work()
        return true
      } catch (error) {
        const text = errorText(error, otherwise)
        if (epoch === areaEpoch()) notice(title || text, title && text)
        return false
      } finally {
        if (mark !== undefined) {
          running.current = undefined
          setBusy(null)
        }
      }
    },
    [common],
  )
  return { attempt, busy }
}
