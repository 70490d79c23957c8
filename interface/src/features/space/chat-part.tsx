/*
 * Gives a chat's attach rows for a note and a spreadsheet; pressing one runs beginHere, whose
 * module has an import of its own.
 */
import { lateAct } from '@/lib/late-code'
import type { ChatBody } from '@/ui/chat/chat-body'
import { chatPart } from '@/ui/chat/parts'
import type { DocKind } from './docs/kinds'

const beginning = lateAct(() => import('./begin-here'))
const begin = (body: ChatBody, kind: DocKind) => () =>
  void beginning(({ beginHere }) => beginHere(body, kind))

export const part = chatPart({
  attachRows: body => ({ note: begin(body, 'note'), spreadsheet: begin(body, 'sheet') }),
})
