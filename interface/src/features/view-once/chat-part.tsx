import type { ChatPart } from '@/ui/chat/parts'
import { chooseAutoDelete, toggleProtection } from './chat-privacy'
import { Guard } from './Guard'

export const part: ChatPart = {
  chatRows: body => ({
    on: { autoDelete: () => chooseAutoDelete(body), protection: () => toggleProtection(body) },
  }),
  Over: Guard,
}
