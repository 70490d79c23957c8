import { haptics } from '@/lib/haptics'
import type { ChatPart } from '@/ui/chat/parts'
import { failedIn, NotSentSheet } from './NotSentSheet'

export const part: ChatPart = {
  actions: body => ({
    onFailed(id) {
      haptics.tap()
      failedIn(body).set(id)
    },
  }),
  Over: NotSentSheet,
}
