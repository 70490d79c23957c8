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

export function togglePin(body: ChatBody, { id, body: words, attachment, createdAt }: MessageView) {
  const isPinned = pinnedNow(pinKey(body, body.now().conversation))?.id === id
  const type = attachment?.kind ?? 'text'
  void pinOrTell(body, isPinned ? null : { id, body: words, type, createdAt, canUnpin: true })
}
