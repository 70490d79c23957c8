import { entryId } from '@/lib/messenger/send-queue'
import type { ChatBody } from './chat-body'

/** As it is now, also when it was sent in between; undefined when it has gone. */
export const messageNow = (body: ChatBody, id: string) =>
  body.now().session.messages.find(message => entryId(message.id) === entryId(id))
