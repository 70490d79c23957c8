import { areaEpoch } from '@/lib/messenger/account-scope'
import { pauseOrNetwork } from '@/lib/net-wake'
import { answerOf } from './answer'
import { lostOnTheWay, type Refusal } from './refusals'

type Response<T> = { data: T | null; error: Refusal | null; status: number }

type Uploaded<T> = {
  /** Asks the backend to use the files. */
  use: () => PromiseLike<Response<T>>
  /** After a lost answer: what `use` would have answered when something uses them by now, and null when nothing does. */
  find: () => PromiseLike<Response<T>>
  /** Nothing uses them. */
  remove?: () => PromiseLike<unknown>
  /** Aborted before `use` asks, nothing is made. */
  signal?: AbortSignal
}

const FIRST_MS = 500
const LONGEST_MS = 30_000
/** The request itself may have outlived its answer. */
const LATE_MS = 3000

/**
 * Decides what becomes of uploaded files: they stay with whatever uses them, also when only the answer was lost, and
 * go when it was refused. Until the backend tells, this waits.
 */
export async function withFiles<T>({ use, find, remove, signal }: Uploaded<T>): Promise<NonNullable<T>> {
  const epoch = areaEpoch()
  const removeAll = () => Promise.resolve(remove?.()).catch(() => {})
  let answer: Response<T>
  try {
    signal?.throwIfAborted()
    answer = await use()
  } catch (error) {
    // It was never asked.
    if (signal?.aborted && epoch === areaEpoch()) await removeAll()
    throw error
  }
  if (!answer.error) return answer.data as NonNullable<T>

  // Browsers repeat a request whose line broke: then the first one is carried out, and the second one refused.
  let looks = lostOnTheWay(answer) ? 2 : 1
  for (let tries = 0; looks > 0; tries++) {
    const found = await find()
    // The next account can't ask for the last one's messages, nor remove its files.
    if (epoch !== areaEpoch()) return answerOf(Promise.resolve(answer))
    if (!found.error && found.data != null) return found.data as NonNullable<T>
    // Signed out, for one: nobody will ever tell.
    if (found.error && !lostOnTheWay(found)) return answerOf(Promise.resolve(answer))
    if (!found.error) looks--
    if (looks > 0) await pauseOrNetwork(found.error ? Math.min(LONGEST_MS, FIRST_MS * 2 ** tries) : LATE_MS)
  }
  await removeAll()
  return answerOf(Promise.resolve(answer))
}
