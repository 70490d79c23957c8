import { accountScope } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import { inOrderFor } from '@/lib/messenger/send-queue'
import type { Room } from './room'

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
