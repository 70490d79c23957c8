import type { ChatPart } from '@/ui/chat/parts'
import { Reacting, reactingIn } from './Reacting'

export const part: ChatPart = {
  actions: body => ({
    onMoreReactions(id) {
      body.close('menu')
      reactingIn(body).set(id)
    },
  }),
  Over: Reacting,
}
