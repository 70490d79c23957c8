import type { ChatPart } from '@/ui/chat/parts'

export const part: ChatPart = {
  attachRows: body => ({
    async note() {
      const { beginHere } = await import('./begin-here')
      beginHere(body, 'note')
    },
  }),
}
