import { useEffect, useLayoutEffect, useRef } from 'react'
import { keepBegun } from '@/lib/drafts/begun'
import { readBegun, takeLeft } from '@/lib/drafts/left-begun'
import { onTextDraftsChange, readDraft, writeDraft } from '@/lib/drafts/texts'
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
  keepFor(from)
  keepFor(to)
}

/** Edits without an answer, with their new words. */
const underWay = new Set<{ chatKey: string; message: MessageView }>()
onAccountLeft(() => underWay.clear())

/** Should the page be left before the answer, the next one goes on with the edit. */
export function holdEdit(chatKey: string, message: MessageView): () => void {
  const edit = { chatKey, message }
  underWay.add(edit)
  keepFor(chatKey)
  return () => {
    underWay.delete(edit)
    keepFor(chatKey)
  }
}

function begunOf(body: ChatBody): Begun {
  const { reply, quote, editing, pinned } = body.now()
  const words = body.composer.current?.getText() ?? editing?.body
  return { reply, quote, editing: editing && { ...editing, body: words! }, pinned }
}

/** An edit that has changed nothing yet need not come back. */
function hasNewWords(body: ChatBody | undefined, { id, body: words }: MessageView) {
  const before = body?.now().session.messages.find(message => message.id === id)
  return words.trim() !== '' && words !== before?.body
}

/** All that is begun in a chat, as the next page is to find it. */
function allBegun(chatKey: string): Begun[] {
  const body = open.get(chatKey)
  const here = leftBegun.get(chatKey) ?? (body ? begunOf(body) : nothing)
  const editing = here.editing && hasNewWords(body, here.editing) ? here.editing : null
  const sent = [...underWay].flatMap(edit => (edit.chatKey === chatKey ? edit.message : []))
  return [{ ...here, editing }, ...sent.map(editing => ({ ...nothing, editing }))].filter(isBegun)
}

/** Call it whenever that has changed. */
export const keepFor = (chatKey: string) => keepBegun(chatKey, () => allBegun(chatKey))

function readLeft(stored: Record<string, unknown>): Begun {
  const pinned = Array.isArray(stored.pinned) ? stored.pinned.filter(id => typeof id === 'string') : []
  return { ...readBegun<MessageView>(stored), pinned }
}

/** Goes on with what an earlier page has left. That edit may have arrived, and what was answered be gone. */
async function takeUpLeft(body: ChatBody, api: MessengerApi): Promise<void> {
  const wordsNow = () => body.composer.current?.getText()
  const fits = (left: Begun) => isInFront(body) && isBegun(left) && !isBegun(body.now())
  const left = await takeLeft(body.chatKey, { read: readLeft, fits, wordsNow })
  if (!left) return
  body.set(left)
  const { reply, editing } = left
  const about = editing ?? reply
  const found = about && (await api.messagesByIds(body.id, [about.id]).catch(() => null))
  if (!found) return
  const now = body.now()
  if (reply && now.reply === reply && !found.length) body.set({ reply: null, quote: null })
  if (editing && now.editing === editing && wordsNow() === editing.body && found[0]?.body === editing.body) {
    body.set({ editing: null })
    // Another one may have been begun while it was on its way.
    return takeUpLeft(body, api)
  }
}

/** An answer or edit that was begun goes on when the person comes back, also to another view of the same chat. */
function useLeftBegun(body: ChatBody, focused: boolean, api: MessengerApi) {
  useLayoutEffect(() => {
    if (!focused) return
    const stillMine = accountScope(api)
    const left = leftBegun.get(body.chatKey) ?? nothing
    leftBegun.delete(body.chatKey)
    const { editing } = body.now()
    // The same words stay as they are, with their caret.
    const unchanged =
      left.editing?.id === editing?.id && left.editing?.body === body.composer.current?.getText()
    if (isBegun(left) || isBegun(body.now())) body.set(unchanged ? { ...left, editing } : left)
    return () => {
      const words = body.composer.current?.getText()
      if (isBegun(body.now()) && words !== undefined && stillMine())
        leftBegun.set(body.chatKey, begunOf(body))
    }
  }, [api, body, focused])

  const begun = body.use(({ reply, quote, editing, pinned }) => ({ reply, quote, editing, pinned }))
  useEffect(() => {
    if (!isBegun(begun)) return
    keepFor(body.chatKey)
    return () => keepFor(body.chatKey)
  }, [body, begun])
}

/** Shows the edited message's text in the composer, and afterwards the chat's draft again. */
export function useComposerText(body: ChatBody) {
  const api = useMessenger()
  const focused = useFocused()
  const left = useRef(readDraft(body.chatKey))
  const editing = body.use(now => now.editing)
  // Before the composer gets the draft back.
  useLeftBegun(body, focused, api)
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
    void takeUpLeft(body, api)
    return () => {
      left.current = readDraft(body.chatKey)
      if (isInFront(body)) open.delete(body.chatKey)
    }
  }, [api, body, focused])
}
