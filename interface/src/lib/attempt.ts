import { notice } from '@/lib/dialogs'
import { errorText } from '@/lib/errors/errors'
import { areaEpoch } from '@/lib/messenger/account-scope'

export type Failure = {
  /** Stands over the error's text; an empty one leaves that alone. */
  title: string
  /** In place of an error's text that nobody could read. */
  otherwise: string
  /** Runs once the person has read it. */
  onRead?: () => void
}

/**
 * Runs what may fail, tells the person when it does, and answers whether all went well. What fails for an account that
 * was left meanwhile stays unsaid. Views have `useAttempt`.
 */
export async function attempt(work: () => unknown, { title, otherwise, onRead }: Failure): Promise<boolean> {
  const epoch = areaEpoch()
  try {
    await work()
    return true
  } catch (error) {
    const text = errorText(error, otherwise)
    if (epoch === areaEpoch()) notice(title || text, title && text, onRead)
    return false
  }
}
