import { accountScope } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import type { MessageView } from '@/lib/messenger/records/message'
import { inOrderFor, isWaitedFor } from '@/lib/messenger/send-queue'
import type { Room } from './room'
import { gotLost } from './withdrawals'

/** Of what was written for an account that the person has left by now. */
const accountLeft = () => new Error('account_left')

/** The messenger, for as long as it speaks for the account that is here now; then it fails. */
export function heldApi(room: { around: Pick<Room['around'], 'api'> }): () => MessengerApi {
  const stillMine = accountScope(room.around.api)
  return () => {
    if (!stillMine()) throw accountLeft()
    return room.around.api
  }
}

/** Asks once all that was asked before about the same chat or message has its answer. */
export async function askInTurn<T>(
  room: Room,
  about: string,
  ask: (api: MessengerApi) => Promise<T>,
): Promise<T> {
  const api = heldApi(room)
  const answer = await inOrderFor(about, async () => ask(api()))
  api()
  return answer
}

/** For what comes to the same when it is done twice: only its answer may have been lost. */
export async function insist<T>(ask: () => Promise<T>): Promise<T> {
  try {
    return await ask()
  } catch (error) {
    if (!gotLost(error)) throw error
    return ask()
  }
}

/**
 * Called as a page is asked for: the server may read it before it has my newest edits and reactions. What it answers
 * leaves those messages of the page as they are shown.
 */
export function keepingMine(room: Room) {
  const changing = new Set(room.now().messages.flatMap(({ id }) => (isWaitedFor(id) ? id : [])))
  return (page: readonly MessageView[]) => {
    if (!changing.size) return page
    const shown = new Map(room.now().messages.map(message => [message.id, message]))
    return page.map(message => (changing.has(message.id) && shown.get(message.id)) || message)
  }
}
