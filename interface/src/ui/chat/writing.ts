import { useEffect, useLayoutEffect, useRef } from 'react'
import { onTextDraftsChange, readDraft, writeDraft } from '@/lib/drafts/texts'
import type { MessageView } from '@/lib/messenger/records/message'
import { useFocused } from '@/router/router'
import type { ChatBody } from './chat-body'

/** The chats in front, by key: a text may come back when the person has left its chat and is there again. */
const open = new Map<string, ChatBody>()

export const isInFront = (body: ChatBody) => open.get(body.chatKey) === body

export function replyTo(body: ChatBody, message: MessageView, quote?: string) {
  body.set({ editing: null, reply: message, quote: quote ? { id: message.id, text: quote } : null })
  body.composer.current?.focus()
}

export function emptyComposer(body: ChatBody) {
  body.composer.current?.setText('')
  writeDraft(body.chatKey, '')
}

/** Returns a text that could not be sent, in front of whatever has been typed since. */
export function giveBack(chatKey: string, text: string) {
  const typed = readDraft(chatKey)
  const all = typed.trim() ? `${text}\n${typed}` : text
  writeDraft(chatKey, all)
  const body = open.get(chatKey)
  if (!body?.now().editing) body?.composer.current?.setText(all)
}

/** Shows the edited message's text in the composer, and afterwards the chat's draft again. */
export function useComposerText(body: ChatBody) {
  const focused = useFocused()
  const left = useRef(readDraft(body.chatKey))
  const editing = body.use(now => now.editing)
  useLayoutEffect(() => {
    if (!editing) return
    body.composer.current?.setText(editing.body)
    body.composer.current?.focus()
    return () => body.composer.current?.setText(readDraft(body.chatKey))
  }, [body, editing])
  // After a crash the last words come back a moment after the start: the next key would write over them.
  useEffect(
    () =>
      onTextDraftsChange(() => {
        if (!body.now().editing) body.composer.current?.setText(readDraft(body.chatKey))
      }),
    [body],
  )
  useEffect(() => {
    if (!focused) return
    const draft = readDraft(body.chatKey)
    // The same chat was open over this one meanwhile.
    if (draft !== left.current && !body.now().editing) body.composer.current?.setText(draft)
    open.set(body.chatKey, body)
    return () => {
      left.current = readDraft(body.chatKey)
      if (isInFront(body)) open.delete(body.chatKey)
    }
  }, [body, focused])
}
