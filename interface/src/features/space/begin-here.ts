import type { ChatBody } from '@/ui/chat/chat-body'
import { beginDoc, type DocKind } from './docs/kinds'
import { spaceOwner } from './owner'

/** A document that goes back to this chat when it is sent. */
export const beginHere = (body: ChatBody, kind: DocKind) =>
  beginDoc(spaceOwner(), kind, body.text(), { chat: body.id })
