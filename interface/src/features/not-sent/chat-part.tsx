/*
 * Puts the sheet over the chat: `onFailed` stores the message's id, and that makes it appear.
 */
import { haptics } from '@/lib/haptics'
import { chatPart } from '@/ui/chat/parts'
import { failedIn, NotSentSheet } from './NotSentSheet'

export const part = chatPart({
  actions: body => ({
    onFailed(id) {
      haptics.tap()
      failedIn(body).set(id)
    },
  }),
  Over: NotSentSheet,
})
