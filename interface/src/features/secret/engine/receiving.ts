import type { Held, Step } from './held'
import { isMark, type MessagePayload, readPayload } from './payload'
import { lineOf } from './preview'
import { open, SecretError } from './protocol'
import { inOrder, type SecretChat, type SecretMessage } from './records'
import type { SecretBody } from './transport'
import type { SecretVault } from './vault'

const AHEAD_MS = 60_000
const DELETED_KEPT = 200

const timeOf = (at: number) => {
  const now = Date.now()
  return at ? Math.min(at, now + AHEAD_MS) : now
}

const counts = (message: SecretMessage) => !message.mine && !message.seen && message.kind !== 'screenshot'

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

type Options = {
  held: Held
  vault: SecretVault /** Whether somebody looks at the chat now. */
  looks(chat: string): boolean
}

/**
 * Opens what has arrived for one chat, in its order, and stores all that comes of it at once: the messages with the
 * ratchet that opened them. Until then the server keeps the bodies. Answers the messages whose files are to be fetched.
 */
export async function receive(
  { held, vault, looks }: Options,
  chatId: string,
  bodies: readonly SecretBody[],
) {
  const arrived = new Map<string, SecretMessage>()
  await held.change(chatId, async chat => {
    if (!chat.ratchet) return null
    let ratchet = chat.ratchet
    let next = chat
    const changed = new Map<string, SecretMessage>()
    const gone = new Set<string>()
    const find = async (id: string) => {
      const message = gone.has(id) ? null : (changed.get(id) ?? (await vault.message(id)))
      return message?.chat === chatId ? message : null
    }

    async function take(payload: MessagePayload) {
      const { id, kind, text, reply, file, at } = payload
      if (changed.has(id) || next.deleted?.includes(id) || (await vault.holds(id))) return
      const seen = looks(chatId)
      const message: SecretMessage = {
        id,
        chat: chatId,
        mine: false,
        kind,
        text,
        at: timeOf(at),
        reply,
        file: file?.path === '' ? { ...file, failed: true } : file,
        status: 'sent',
        seen,
      }
      changed.set(id, message)
      if (file?.path) arrived.set(id, message)
      const { read = [], deleted = [] } = next.untold ?? {}
      next = {
        ...next,
        lastText: lineOf(message),
        lastAt: Date.now(),
        unread: next.unread + (counts(message) ? 1 : 0),
        untold: seen ? { read: [...read, id], deleted } : next.untold,
      }
    }

    for (const { body } of bodies) {
      let opened: ReturnType<typeof open>
      try {
        opened = open(ratchet, body)
      } catch (error) {
        if (error instanceof SecretError) continue
        throw error
      }
      ratchet = opened.state
      const payload = readPayload(opened.payload, chatId)
      if (!payload) continue
      if (!isMark(payload)) {
        await take(payload)
        continue
      }
      if (payload.kind === 'delete') next = { ...next, deleted: withDeleted(next, payload.refs) }
      for (const id of payload.refs) {
        const message = await find(id)
        if (!message) continue
        if (payload.kind === 'delete') {
          gone.add(id)
          changed.delete(id)
          arrived.delete(id)
        } else if (message.mine) changed.set(id, { ...message, status: 'read', sealed: undefined })
      }
    }

    const step: Step = { messages: [...changed.values()], gone: [...gone] }
    if (gone.size) next = { ...next, ...(await countAnew(held, chatId, step)) }
    const underway = [...(next.underway ?? []), ...arrived.keys()].filter(id => !gone.has(id))
    return { ...step, chat: { ...next, ratchet, underway } }
  })
  return [...arrived.values()]
}
