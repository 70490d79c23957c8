import { forgetUnsentMedia } from '@/lib/drafts/media-copies'
import { forgetUnsentText } from '@/lib/drafts/unsent-texts'
import { createStore } from '@/lib/store'
import { onAccountLeft } from './account-scope'
import type { MessageView } from './records/message'

const REMEMBERED = 200

/** Draft id → the id that the message is to have on the server. It stays after a failure: a retry goes out under it. */
export const DRAFT_SEND_IDS = new Map<string, string>()

/** Draft id → the message until it is sent or given up, however many chats are opened in between. */
export const UNSENT = new Map<string, { chatKey: string; message: MessageView }>()

/** Draft id → what the server said when it refused the message. */
export const REFUSALS = new Map<string, string>()

/** Draft id → the stored file that its message holds, once that is being made. */
export const FILES_IN_USE = new Map<string, string>()

/** Counts the changes of `UNSENT`. */
export const unsentChanges = createStore(0)
const tell = () => unsentChanges.set(unsentChanges.get() + 1)

export function keepUnsent(chatKey: string, message: MessageView) {
  UNSENT.set(message.id, { chatKey, message })
  tell()
}

export function forgetUnsent(draftId: string) {
  forgetUnsentText(draftId)
  forgetUnsentMedia(draftId)
  REFUSALS.delete(draftId)
  FILES_IN_USE.delete(draftId)
  if (UNSENT.delete(draftId)) tell()
}

export const unsentOf = (chatKey: string): MessageView[] =>
  [...UNSENT.values()].flatMap(unsent => (unsent.chatKey === chatKey ? unsent.message : []))

/** Message id → the draft that it was. */
const drafts = new Map<string, string>()

type Sent = Pick<MessageView, 'id' | 'attachment'>

/** The draft that this message of the server replaces. */
export function draftOfSent({ id, attachment }: Sent): string | null {
  for (const [draftId, clientId] of DRAFT_SEND_IDS) if (clientId === id) return draftId
  // Media get their id from the server.
  const { path, objectId } = attachment ?? {}
  for (const [draftId, file] of FILES_IN_USE) if (file === path || file === `srv/${objectId}`) return draftId
  return null
}

export function noteSent(draftId: string, messageId: string) {
  forgetUnsent(draftId)
  drafts.set(messageId, draftId)
  if (drafts.size > REMEMBERED) drafts.delete(drafts.keys().next().value!)
}

/** For merges: finds the draft, and notes what became of it. */
export function takeDraft(sent: Sent): string | null {
  const draftId = draftOfSent(sent)
  if (draftId) noteSent(draftId, sent.id)
  return draftId
}

/** Under which name a message entered the screen. A list that keys its rows by it keeps them when they are sent. */
export const entryId = (messageId: string) => drafts.get(messageId) ?? messageId

const lines = new Map<string, Promise<unknown>>()

/** Whether something asked about it still waits for its answer. */
export const isWaitedFor = (about: string) => lines.has(about)

/** Runs the task once all earlier ones of the chat have ended, well or not. */
export function inOrderFor<T>(chatId: string, task: () => Promise<T>): Promise<T> {
  const run = (lines.get(chatId) ?? Promise.resolve()).then(task)
  const ended = run.then(
    () => {},
    () => {},
  )
  lines.set(chatId, ended)
  void ended.then(() => {
    if (lines.get(chatId) === ended) lines.delete(chatId)
  })
  return run
}

onAccountLeft(() => {
  DRAFT_SEND_IDS.clear()
  UNSENT.clear()
  REFUSALS.clear()
  FILES_IN_USE.clear()
  drafts.clear()
  tell()
})
