import { notice } from '@/lib/dialogs'
import { errorText } from '@/lib/errors/errors'
import { accountScope } from '@/lib/messenger/account-scope'
import type { PinnedMessage } from '@/lib/messenger/areas/pins'
import { chatKey } from '@/lib/messenger/ids'
import type { MessageView } from '@/lib/messenger/records/message'
import { pin, pinnedNow } from '@/providers/messenger/pins'
import type { ChatBody, ChatNow } from '@/ui/chat/chat-body'

/** Where the pins of what is shown are kept: only the topics of a forum have their own. */
export const pinKey = (body: ChatBody, conversation: ChatNow['conversation']) =>
  conversation?.topicsOn && body.topicId ? chatKey(body.id, body.topicId) : body.id

export async function pinOrTell(body: ChatBody, message: PinnedMessage | null) {
  const api = body.api()
  const stillMine = accountScope(api)
  try {
    await pin(api, pinKey(body, body.now().conversation), message)
  } catch (error) {
    const { chat, common } = body.text()
    if (stillMine()) notice(chat.pinFailed, errorText(error, common.retry))
  }
}

/** Somebody else may have done it already. */
export function setPinned(body: ChatBody, message: MessageView, wanted: boolean) {
  const { id, body: words, attachment, createdAt } = message
  const isPinned = pinnedNow(pinKey(body, body.now().conversation))?.id === id
  if (isPinned === wanted) return
  const type = attachment?.kind ?? 'text'
  void pinOrTell(body, wanted ? { id, body: words, type, createdAt, canUnpin: true } : null)
}
