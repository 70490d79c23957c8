import type { ChatPart } from '@/ui/chat/parts'
import { menuActions } from './menu'
import { ownRows } from './own-rows'
import { Sheets } from './Sheets'

export const part: ChatPart = {
  actions: menuActions,
  useBubble: ({ id }, body) =>
    body.use(({ picked }) => ({ picking: picked === id, dimmed: picked !== null && picked !== id })),
  messageRows: ownRows,
  Over: Sheets,
}
