import { serverNow } from '@/lib/server-time'
import { pause } from '@/lib/timers'
import type { Held, Step } from './held'
import { isMark, type MarkPayload, type MessagePayload, readPayload, type SecretPayload } from './payload'
import { lineOf } from './preview'
import { open, type RatchetState, SecretError } from './protocol'
import { inOrder, type SecretChat, type SecretMessage } from './records'
import type { SecretBody } from './transport'
import type { SecretVault } from './vault'

/** How far ahead of this device a message may be. */
export const AHEAD_MS = 60_000
const DELETED_KEPT = 200

const timeOf = (at: number) => {
  const now = serverNow()
  return at ? Math.min(at, now + AHEAD_MS) : now
}

const counts = (message: SecretMessage) => !message.mine && !message.seen && message.kind !== 'screenshot'

/** With the sealed files of messages that were deleted. */
export const withUnneeded = (
  { unneeded = [] }: SecretChat,
  messages: readonly Pick<SecretMessage, 'file'>[],
) => [...new Set([...unneeded, ...messages.flatMap(({ file }) => file?.path || [])])]

export const withDeleted = (chat: SecretChat, ids: readonly string[]) =>
  [...new Set([...(chat.deleted ?? []), ...ids])].slice(-DELETED_KEPT)

/** The line and the count of a chat that has lost messages. */
export async function countAnew(held: Held, chat: string, { messages = [], gone = [] }: Step) {
  const changed = new Map(messages.map(message => [message.id, message]))
  const left = [...(await held.read(chat)).filter(({ id }) => !changed.has(id)), ...changed.values()]
    .filter(({ id }) => !gone.includes(id))
    .sort(inOrder)
  return { lastText: lineOf(left.at(-1)), unread: left.filter(counts).length }
}

const LONGEST_MS = 30

/** What the bodies say, and the ratchet after them. What can't be opened is lost. */
async function openAll(chat: string, ratchet: RatchetState, bodies: readonly SecretBody[]) {
  const payloads: SecretPayload[] = []
  let rested = performance.now()
  for (const { body } of bodies) {
    // One that names a far number takes a tenth of a second: a peer could bring the page to a stand.
    if (performance.now() - rested > LONGEST_MS) {
      await pause(0)
      rested = performance.now()
    }
    try {
      const opened = open(ratchet, String(body))
      ratchet = opened.state
      const payload = readPayload(opened.payload, chat)
      if (payload) payloads.push(payload)
    } catch (error) {
      if (!(error instanceof SecretError)) throw error
    }
  }
  return { ratchet, payloads }
}

const messageOf = (chat: string, { at, file, ...said }: MessagePayload, seen: boolean): SecretMessage => ({
  ...said,
  chat,
  mine: false,
  at: timeOf(at),
  file: file?.path === '' ? { ...file, failed: true } : file,
  status: 'sent',
  seen,
})

type Options = {
  held: Held
  vault: SecretVault
  /** Whether somebody looks at the chat now. */
  looks(chat: string): boolean
  receipts(): boolean
}

/** A chat and its messages while what has arrived is laid over them. */
function draftOf({ held, vault, looks, receipts }: Options, before: SecretChat) {
  let chat = before
  const changed = new Map<string, SecretMessage>()
  const gone = new Set<string>()
  const dropped: Pick<SecretMessage, 'file'>[] = []

  async function find(ids: readonly string[]) {
    const stored = await vault.some(ids.filter(id => !changed.has(id)))
    const laid = ids.map(id => changed.get(id)).filter(message => message !== undefined)
    return [...stored, ...laid].filter(message => message.chat === chat.id && !gone.has(message.id))
  }

  return {
    /** What was deleted, also before it came. */
    dropped,
    /** An id that is held already changes nothing: it may be a message that was sent twice. */
    async add(payload: MessagePayload) {
      const { id } = payload
      const isDeleted = chat.deleted?.includes(id)
      if (isDeleted) dropped.push(payload)
      if (isDeleted || changed.has(id) || (await vault.holds(id))) return
      const message = messageOf(chat.id, payload, looks(chat.id))
      changed.set(id, message)
      const { read = [], deleted = [] } = chat.untold ?? {}
      chat = {
        ...chat,
        lastText: lineOf(message),
        lastAt: Math.max(serverNow(), message.at),
        unread: chat.unread + (counts(message) ? 1 : 0),
        untold: message.seen && receipts() ? { read: [...read, id], deleted } : chat.untold,
        underway: message.file?.path ? [...(chat.underway ?? []), id] : chat.underway,
      }
    },
    async mark({ kind, refs }: MarkPayload) {
      if (kind === 'delete') chat = { ...chat, deleted: withDeleted(chat, refs) }
      for (const message of await find([...new Set(refs)])) {
        const { id, mine } = message
        if (kind === 'delete') {
          gone.add(id)
          dropped.push(message)
          changed.delete(id)
        } else if (mine) changed.set(id, { ...message, status: 'read', sealed: undefined })
      }
    },
    async done(): Promise<Step & { chat: SecretChat }> {
      const step = { messages: [...changed.values()], gone: [...gone] }
      if (!gone.size) return { ...step, chat }
      const underway = chat.underway?.filter(id => !gone.has(id))
      return { ...step, chat: { ...chat, ...(await countAnew(held, chat.id, step)), underway } }
    },
  }
}

/**
 * Opens what has arrived for one chat, in its order, and stores all that comes of it at once: the messages with the
 * ratchet that opened them. Until then the server keeps the bodies. Answers whose files are to be fetched.
 */
export async function receive(options: Options, chatId: string, bodies: readonly SecretBody[]) {
  let stored: readonly SecretMessage[] = []
  await options.held.change(chatId, async chat => {
    if (!chat.ratchet) return null
    const { ratchet, payloads } = await openAll(chatId, chat.ratchet, bodies)
    const draft = draftOf(options, chat)
    for (const payload of payloads) await (isMark(payload) ? draft.mark(payload) : draft.add(payload))
    const step = await draft.done()
    stored = step.messages ?? []
    return { ...step, chat: { ...step.chat, ratchet, unneeded: withUnneeded(chat, draft.dropped) } }
  })
  return stored.filter(({ mine, file }) => !mine && file?.path && !file.local)
}
