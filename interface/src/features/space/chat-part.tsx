import type { ChatBody } from '@/ui/chat/chat-body'
import type { ChatPart } from '@/ui/chat/parts'
import type { DocKind } from './docs/kinds'

const begin = (body: ChatBody, kind: DocKind) => async () => {
  const { beginHere } = await import('./begin-here')
  beginHere(body, kind)
}

export const part: ChatPart = {
  attachRows: body => ({ note: begin(body, 'note'), spreadsheet: begin(body, 'sheet') }),
}
