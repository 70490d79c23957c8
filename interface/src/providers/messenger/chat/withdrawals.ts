import { isNetworkError } from '@/lib/errors/errors'
import { accountScope } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import { withoutMessages } from '@/lib/messenger/chat-merge'
import { entryId, UNSENT } from '@/lib/messenger/send-queue'
import { onNetworkBack } from '@/lib/net-wake'
import { changeSent } from './room'

/** Whether the person has deleted it while it was on its way. `sentId`: under which id it has arrived. */
export const isWithdrawn = (draftId: string, sentId?: string) =>
  !UNSENT.has(draftId) && (sentId === undefined || entryId(sentId) !== draftId)

/** Deletes what has arrived after all, as soon as the server can be reached. It may know no such message. */
export async function takeBack(chatKey: string, messageId: string, api: MessengerApi): Promise<void> {
  const stillMine = accountScope(api)
  try {
    await api.deleteMessage(messageId)
    // It may have been read with others meanwhile.
    if (stillMine()) changeSent(chatKey, messageId, shown => withoutMessages(shown, [messageId]))
  } catch (error) {
    if (!isNetworkError(error) || !stillMine()) return
    const stop = onNetworkBack(() => {
      stop()
      if (stillMine()) void takeBack(chatKey, messageId, api)
    })
  }
}
