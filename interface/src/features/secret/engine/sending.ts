import { serverNow } from '@/lib/server-time'
import type { Held, Step } from './held'
import type { MessagePayload, SecretPayload } from './payload'
import { withoutAbsent } from './payload'
import { lineOf } from './preview'
import { newMessageId, seal } from './protocol'
import type { SecretChat, SecretMessage, Untold } from './records'
import type { SecretTransport } from './transport'
import type { SecretVault } from './vault'

// A body leaves only after it is on the disk with the ratchet that sealed it. It keeps its number until the server has
// taken it, so that trying again uses up none.

/** The other side keeps the keys of 200 numbers that were passed over: an older body is sealed anew. */
const RESENT_WITHIN = 100
/** At 1,000 the other side could never follow again. */
const MOST_UNHEARD = 900
/** A mark must fit into a body. */
const REFS = 2000

const nothing: Untold = { read: [], deleted: [] }
export const without = (ids: readonly string[] = [], id: string) => ids.filter(each => each !== id)
export const withOne = (ids: readonly string[] = [], id: string) => [...without(ids, id), id]

/** Null: it can't be sealed now. */
function sealNext(chat: SecretChat, payload: SecretPayload) {
  if (chat.state !== 'active' || !chat.ratchet) return null
  const { sendN: n } = chat.ratchet
  const { body, state } = seal(chat.ratchet, payload)
  return { sealed: { body, n }, chat: { ratchet: state, unheard: (chat.unheard ?? 0) + 1 } }
}

function payloadOf({ id, kind, text, at, reply, file }: SecretMessage): MessagePayload {
  const { local: _, failed: __, ...sent } = file ?? ({} as NonNullable<typeof file>)
  return withoutAbsent({ id, kind, text, at, reply, file: file && sent })
}

/** The message as it is about to leave, or "not sent" where it can't. */
export function sealMessage(chat: SecretChat, message: SecretMessage): Step {
  const line = { lastText: lineOf(message), lastAt: Math.max(serverNow(), message.at) }
  const kept = message.sealed && (chat.ratchet?.sendN ?? 0) - message.sealed.n < RESENT_WITHIN
  const mayLeave = (chat.unheard ?? 0) < MOST_UNHEARD
  const made = kept ? { sealed: message.sealed, chat: {} } : mayLeave && sealNext(chat, payloadOf(message))
  if (!made) {
    const failed = { ...message, status: 'failed' as const }
    return { chat: { ...line, underway: without(chat.underway, message.id) }, messages: [failed] }
  }
  const leaving: SecretMessage = { ...message, status: 'sending', sealed: made.sealed }
  const underway = withOne(chat.underway, message.id)
  return { chat: { ...line, ...made.chat, underway }, messages: [leaving] }
}

/** The next read mark or deletion, when there is something to tell. */
function sealMark(chat: SecretChat): Step | null {
  const { read, deleted } = chat.untold ?? nothing
  // An empty mark makes up for bodies that never got anywhere.
  if (chat.mark || (!read.length && !deleted.length && (chat.unheard ?? 0) < MOST_UNHEARD)) return null
  const kind = deleted.length ? 'delete' : 'read'
  const refs = (deleted.length ? deleted : read).slice(0, REFS)
  const made = sealNext(chat, { id: newMessageId(), kind, refs, at: serverNow() })
  if (!made) return null
  const untold = {
    read,
    deleted,
    [kind === 'delete' ? 'deleted' : 'read']: (deleted.length ? deleted : read).slice(REFS),
  }
  return { chat: { ...made.chat, mark: made.sealed.body, untold } }
}

type Options = { held: Held; vault: SecretVault; transport: SecretTransport }

export function createPost({ held, vault, transport }: Options) {
  /** What one chat sends leaves in its order, so a deletion comes after the message that it names. */
  const lines = new Map<string, Promise<void>>()

  function inOrderOf(chat: string, work: () => Promise<void>): Promise<void> {
    const turn = (lines.get(chat) ?? Promise.resolve()).then(work).catch(() => {})
    lines.set(chat, turn)
    return turn
  }

  const settle = (chatId: string, id: string, sent: boolean) =>
    held.change(chatId, async chat => {
      const fields: Partial<SecretChat> = { underway: without(chat.underway, id) }
      if (sent) fields.unheard = 0
      const message = await vault.message(id)
      if (!message?.mine || message.status === 'read') return { chat: fields }
      const settled: SecretMessage = sent
        ? { ...message, status: 'sent', sealed: undefined }
        : { ...message, status: 'failed' }
      return { chat: fields, messages: [settled] }
    })

  async function sendMarks(chatId: string) {
    for (;;) {
      await held.change(chatId, sealMark)
      const mark = held.chats.get(chatId)?.mark
      if (!mark) return
      await transport.send(chatId, mark, true)
      await held.change(chatId, () => ({ chat: { mark: undefined, unheard: 0 } }))
    }
  }

  return {
    settle,
    /** Sends what was sealed, unless it has been deleted meanwhile. */
    sendMessage: (chatId: string, id: string) =>
      inOrderOf(chatId, async () => {
        const message = await vault.message(id)
        if (message?.status !== 'sending' || !message.sealed) return
        const sent = await transport.send(chatId, message.sealed.body, false).then(
          () => true,
          () => false,
        )
        await settle(chatId, id, sent)
      }),
    /** Tells what the other side doesn't know yet; what fails is tried again with the next sync. */
    sendMarks: (chatId: string) => inOrderOf(chatId, () => sendMarks(chatId)),
    /** Once nothing is on its way any more. */
    idle: async () => void (await Promise.all(lines.values())),
  }
}

export type Post = ReturnType<typeof createPost>
