import { forgetTakenBack, keepTakenBack, readTakenBack, type TakenBack } from '@/lib/drafts/taken-back'
import { hasDbCode, isNetworkError } from '@/lib/errors/errors'
import { accountScope, onAccountLeft } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import { withoutMessages } from '@/lib/messenger/chat-merge'
import { pauseOrNetwork } from '@/lib/net-wake'
import { passedSince } from '@/lib/timers'
import { changeSent } from './room'

/** A request may outlive its page, or an answer that was lost. */
const LATE_MS = 60_000
const SOON_MS = 3000

/** Nobody can say whether it got there: the line broke, or a proxy found no server behind it. */
export const gotLost = (error: unknown) =>
  isNetworkError(error) || [502, 503, 504].includes((error as { status?: number })?.status ?? 0)

/** Drafts that the person has deleted. One that no longer waits may as well have arrived, or be sent anew as another. */
const withdrawn = new Set<string>()
export const isWithdrawn = (draftId: string) => withdrawn.has(draftId)

/** By draft id. The screen that takes something back may not be the one that sends it. */
const underWay = new Map<string, AbortController>()

/** The signal ends what is still to be done when the person takes it back or leaves the account. */
export async function whileWanted<T>(draftId: string, send: (signal: AbortSignal) => Promise<T>): Promise<T> {
  const controller = new AbortController()
  underWay.set(draftId, controller)
  try {
    return await send(controller.signal)
  } finally {
    underWay.delete(draftId)
  }
}

export function withdraw(draftId: string) {
  withdrawn.add(draftId)
  underWay.get(draftId)?.abort()
}

/** By draft id. */
const takenBack = new Map<string, TakenBack>()

onAccountLeft(() => {
  for (const sending of underWay.values()) sending.abort()
  withdrawn.clear()
  takenBack.clear()
})

/** Deletes what has arrived after all, also at the next start, until the server surely has no such message. */
export async function takeBack(taken: TakenBack, api: MessengerApi): Promise<void> {
  const { draftId, chatKey, at } = taken
  const stillMine = accountScope(api)
  // What is known later, as the message's id, takes the place of the earlier one.
  const isLatest = () => stillMine() && takenBack.get(draftId) === taken
  takenBack.set(draftId, taken)
  const leave = (id: string) => changeSent(chatKey, id, shown => withoutMessages(shown, [id]))
  if ('messageId' in taken) leave(taken.messageId)
  if (api.mode === 'online') keepTakenBack(taken)
  while (isLatest()) {
    const found = await remove(taken, api)
    if (!isLatest()) return
    // It may have been read with others meanwhile.
    if (found) leave(found)
    if (found || (found === null && passedSince(at) > LATE_MS)) {
      takenBack.delete(draftId)
      forgetTakenBack(draftId)
      return
    }
    await pauseOrNetwork(Math.min(LATE_MS, Math.max(SOON_MS, passedSince(at))))
  }
}

/** The message that is gone; null: the server knows none. Undefined: it could not be asked. */
async function remove(taken: TakenBack, api: MessengerApi): Promise<string | null | undefined> {
  try {
    const id = 'file' in taken ? await api.messageWithFile(taken.file) : taken.messageId
    if (id) await api.deleteMessage(id)
    return id
  } catch (error) {
    return hasDbCode(error, 'no_subject') ? null : undefined
  }
}

/** Goes on with what an earlier start, or a tab that is closed by now, has not seen deleted. */
export function takeBackLeft(api: MessengerApi) {
  for (const taken of readTakenBack()) {
    if (takenBack.has(taken.draftId)) continue
    // After a power cut it may have gone out once more before this was known.
    const isUnderWay = underWay.has(taken.draftId)
    withdraw(taken.draftId)
    void takeBack(isUnderWay ? { ...taken, at: Date.now() } : taken, api)
  }
}
