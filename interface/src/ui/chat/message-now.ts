import { isUnsent } from '@/lib/messenger/chat-merge'
import { compareMessages } from '@/lib/messenger/message-order'
import type { MessageView } from '@/lib/messenger/records/message'
import { entryId } from '@/lib/messenger/send-queue'
import type { ChatBody } from './chat-body'

/** As it is now, also when it was sent in between; undefined when it has gone. */
export const messageNow = (body: ChatBody, id: string) =>
  body.now().session.messages.find(message => entryId(message.id) === entryId(id))

/** The same for one that may not be loaded any more, since the person has gone to another place: it stays as it was. */
export function latestOf(body: ChatBody, message: MessageView): MessageView | undefined {
  const { messages, hasOlder, hasNewer } = body.now().session
  // What wasn't sent stands last, however long ago it was written.
  const isAround =
    (!hasOlder || messages.some(other => !isUnsent(other) && compareMessages(other, message) < 0)) &&
    (!hasNewer || messages.some(other => compareMessages(other, message) > 0))
  return messageNow(body, message.id) ?? (isAround ? undefined : message)
}
