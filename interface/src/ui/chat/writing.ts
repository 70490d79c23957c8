import { useEffect, useLayoutEffect, useRef } from 'react'
import { storeLeftEdit, takeLeftEdit } from '@/lib/drafts/left-edits'
import { commitDrafts, onTextDraftsChange, readDraft, writeDraft } from '@/lib/drafts/texts'
import { accountScope, onAccountLeft } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import type { MessageView } from '@/lib/messenger/records/message'
import { useMessenger } from '@/providers/messenger/context'
import { useFocused } from '@/router/router'
import type { ChatBody, Held } from './chat-body'

/** The chats in front, by key: a text may come back when the person has left its chat and is there again. */
const open = new Map<string, ChatBody>()

type Begun = Pick<Held, 'reply' | 'quote' | 'editing' | 'pinned'>

const isBegun = ({ reply, editing, pinned }: Begun) => Boolean(reply || editing || pinned.length)

const nothing: Begun = { reply: null, quote: null, editing: null, pinned: [] }

/** What was being answered, or edited and with which words, and what went with the text when the chat was left. */
const leftBegun = new Map<string, Begun>()
onAccountLeft(() => leftBegun.clear())

export const isInFront = (body: ChatBody) => open.get(body.chatKey) === body

/** The view of this chat that the person has before them, if any. */
export const chatInFront = (chatKey: string): ChatBody | undefined => open.get(chatKey)

export function replyTo(body: ChatBody, message: MessageView, quote?: string) {
  body.set({ editing: null, reply: message, quote: quote ? { id: message.id, text: quote } : null })
  body.composer.current?.focus()
}

export function emptyComposer(body: ChatBody) {
  body.composer.current?.setText('')
  writeDraft(body.chatKey, '')
}

function addToDraft(chatKey: string, join: (typed: string) => string[]) {
  const typed = readDraft(chatKey)
  const all = join(typed.trim() ? typed : '')
    .filter(Boolean)
    .join('\n')
  writeDraft(chatKey, all)
  const body = open.get(chatKey)
  if (!body?.now().editing) body?.composer.current?.setText(all)
}

/** Returns a text that could not be sent, in front of whatever has been typed since. */
export const giveBack = (chatKey: string, text: string) => addToDraft(chatKey, typed => [text, typed])

/** Adds a text behind whatever has been typed. */
export const writeBehind = (chatKey: string, text: string) => addToDraft(chatKey, typed => [typed, text])

/** Every chat and topic in which an answer or an edit was begun. */
export const begunKeys = () => [...leftBegun.keys()]

/** Where something else was begun already, at least the words of an edit stay. */
export function moveBegun(from: string, to: string) {
  const begun = leftBegun.get(from)
  if (!begun) return
  leftBegun.delete(from)
  const body = open.get(to)
  const there = body?.now() ?? leftBegun.get(to)
  if (there && isBegun(there)) {
    if (begun.editing) writeBehind(to, begun.editing.body)
  } else if (body) body.set(begun)
  else leftBegun.set(to, begun)
}

/** Edits without an answer, with their new words. */
const underWay = new Set<{ chatKey: string; message: MessageView }>()
onAccountLeft(() => underWay.clear())

/** Should the page be left before the answer, the next one goes on with the edit. */
export function holdEdit(chatKey: string, message: MessageView): () => void {
  const edit = { chatKey, message }
  underWay.add(edit)
  return () => void underWay.delete(edit)
}

/** What was being edited in a chat in front, if it has other words by now. */
function editIn(body: ChatBody): MessageView | null {
  const { editing, session } = body.now()
  const words = body.composer.current?.getText()
  const before = session.messages.find(({ id }) => id === editing?.id)
  return editing && words?.trim() && words !== before?.body ? { ...editing, body: words } : null
}

function keepEdits() {
  const kept = new Map<string, MessageView>()
  const keep = (chatKey: string, message: MessageView | null) => {
    if (!message) return
    if (kept.has(chatKey)) giveBack(chatKey, message.body)
    else kept.set(chatKey, message)
  }
  for (const [chatKey, body] of open) keep(chatKey, editIn(body))
  for (const [chatKey, { editing }] of leftBegun) keep(chatKey, editing)
  for (const { chatKey, message } of underWay) keep(chatKey, message)
  for (const [chatKey, message] of kept) storeLeftEdit(chatKey, message)
  commitDrafts()
}
globalThis.addEventListener?.('pagehide', keepEdits)

/** An edit that the page before this one was left with. It may have arrived. */
function takeUpEdit(body: ChatBody, api: MessengerApi): Begun | undefined {
  const editing = takeLeftEdit(body.chatKey)
  if (!editing) return
  async function endIfThere({ id, body: words }: MessageView) {
    const [there] = await api.messagesByIds(body.id, [id]).catch(() => [])
    const isSame = body.now().editing === editing && body.composer.current?.getText() === words
    if (isSame && there?.body === words) body.set({ editing: null })
  }
  void endIfThere(editing)
  return { ...nothing, editing }
}

/** An answer or edit that was begun goes on when the person comes back, also to another view of the same chat. */
function useLeftBegun(body: ChatBody, focused: boolean) {
  const api = useMessenger()
  useLayoutEffect(() => {
    if (!focused) return
    const stillMine = accountScope(api)
    const leftByPage = takeUpEdit(body, api)
    const left = leftBegun.get(body.chatKey) ?? leftByPage ?? nothing
    leftBegun.delete(body.chatKey)
    const { editing } = body.now()
    // The same words stay as they are, with their caret.
    const unchanged =
      left.editing?.id === editing?.id && left.editing?.body === body.composer.current?.getText()
    if (isBegun(left) || isBegun(body.now())) body.set(unchanged ? { ...left, editing } : left)
    return () => {
      const now = body.now()
      const { reply, quote, editing, pinned } = now
      const words = body.composer.current?.getText()
      if (!isBegun(now) || words === undefined || !stillMine()) return
      leftBegun.set(body.chatKey, { reply, quote, editing: editing && { ...editing, body: words }, pinned })
    }
  }, [api, body, focused])
}

/** Shows the edited message's text in the composer, and afterwards the chat's draft again. */
export function useComposerText(body: ChatBody) {
  const focused = useFocused()
  const left = useRef(readDraft(body.chatKey))
  const editing = body.use(now => now.editing)
  // Before the composer gets the draft back.
  useLeftBegun(body, focused)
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
