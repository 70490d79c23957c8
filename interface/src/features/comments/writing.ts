import { keepBegun } from '@/lib/drafts/begun'
import { type Begun as BegunWith, readBegun, takeLeft } from '@/lib/drafts/left-begun'
import { commitDrafts, readDraft, writeDraft } from '@/lib/drafts/texts'
import { onAccountLeft } from '@/lib/messenger/account-scope'
import { type Comment, MOST_COMMENTS } from '@/lib/messenger/areas/comments'
import { newUuid } from '@/lib/messenger/ids'
import { createStore, type Store } from '@/lib/store'
import { keyOf } from './changes'

export type Begun = BegunWith<Comment>

export const nothing: Begun = { reply: null, quote: null, editing: null }

const begun = new Map<string, Store<Begun>>()
/** Of edited comments, by post, as they stand in the field. */
const newWords = new Map<string, string>()
/** The same, as they stood before: an edit that has changed nothing yet need not come back. */
const oldWords = new Map<string, string>()
/** Words that came back, and the id under which they may have arrived after all. */
const returned = new Map<string, { id: string; body: string }>()
onAccountLeft(() => {
  begun.clear()
  newWords.clear()
  oldWords.clear()
  returned.clear()
})

export function begunAt(postId: string): Store<Begun> {
  const known = begun.get(postId)
  if (known) return known
  const store = createStore(nothing)
  begun.set(postId, store)
  store.subscribe(() => keep(postId))
  return store
}

const isBegun = ({ reply, quote, editing }: Begun) => Boolean(reply || quote || editing)

function keep(postId: string) {
  const read = () => {
    const { editing, ...rest } = begunAt(postId).get()
    const body = newWords.get(postId) ?? editing?.body ?? ''
    const isNew = body.trim() !== '' && body !== oldWords.get(postId)
    return { ...rest, editing: editing && isNew ? { ...editing, body } : null }
  }
  keepBegun(fieldKey(postId), () => [read()].filter(isBegun))
}

export function beginEdit(postId: string, comment: Comment) {
  newWords.delete(postId)
  oldWords.set(postId, comment.body)
  const store = begunAt(postId)
  store.set({ ...store.get(), editing: comment })
}

export function noteNewWords(postId: string, body: string) {
  newWords.set(postId, body)
  keep(postId)
}

const leftEdits = new WeakSet<Comment>()

/** Goes on with what an earlier page has left. */
export async function takeUpLeft(postId: string, wordsNow: () => string | undefined) {
  const store = begunAt(postId)
  const fits = (left: Begun) => isBegun(left) && !isBegun(store.get())
  const left = await takeLeft(fieldKey(postId), { read: readBegun<Comment>, fits, wordsNow })
  if (!left) return
  if (left.editing) {
    leftEdits.add(left.editing)
    oldWords.delete(postId)
  }
  store.set(left)
}

/** Whether an edit that an earlier page has left turned out to have arrived. */
export function editCameThrough(postId: string, comments: readonly Comment[]): boolean {
  const { editing } = begunAt(postId).get()
  if (!editing || !leftEdits.has(editing) || newWords.get(postId) !== editing.body) return false
  return comments.some(({ id, body }) => id === editing.id && body === editing.body)
}

/** What is being answered as it reads now: null once it is deleted. One that the list has no room for stays as it was. */
export function latestOf(taken: Comment, all: readonly Comment[] | null): Comment | null {
  const isWhole = all !== null && all.length < MOST_COMMENTS
  return all?.find(each => keyOf(each) === keyOf(taken)) ?? (isWhole ? null : taken)
}

/** The quote counts only while what it is from is answered. */
export const quoteOf = ({ reply, quote }: Begun, postId: string) =>
  quote?.id === (reply?.id ?? postId) ? quote.text : null

/** Under which the field's words are kept. */
export const fieldKey = (postId: string) => `post:${postId}`

export function emptyField(postId: string) {
  writeDraft(fieldKey(postId), '')
  commitDrafts()
}

/** The same words, sent again, must not stand there twice. */
export function idFor(postId: string, body: string): string {
  const last = returned.get(postId)
  returned.delete(postId)
  return last?.body === body ? last.id : newUuid()
}

/** Puts words that were not sent in front of what has been typed since. */
export function giveBack(postId: string, id: string, body: string) {
  const typed = readDraft(fieldKey(postId))
  if (!typed.trim()) returned.set(postId, { id, body })
  writeDraft(fieldKey(postId), typed.trim() ? `${body}\n${typed}` : body)
  commitDrafts()
}

/** Whether the words in the field turned out to have arrived. */
export function cameThrough(postId: string, comments: readonly Comment[]): boolean {
  const last = returned.get(postId)
  if (!last || !comments.some(({ id }) => id === last.id)) return false
  returned.delete(postId)
  return readDraft(fieldKey(postId)).trim() === last.body
}
