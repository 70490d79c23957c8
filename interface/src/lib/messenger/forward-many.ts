import { isNetworkError } from '@/lib/errors/errors'
import { isForwarded } from '@/lib/media-kinds/origin'
import { serverNow } from '@/lib/server-time'
import { accountScope, onAccountLeft } from './account-scope'
import type { MessengerApi } from './api'
import { newUuid } from './ids'
import type { MessageView } from './records/message'
import { sendInTime } from './send-in-time'

/** What has reached a chat: another try sends the rest. */
type Reached = {
  /** Message id → its copy's. */
  copies: Map<string, string>
  comment?: string
  /** A text whose answer was lost, with its comment: the copy may be there. */
  lost?: { message: MessageView; after: string; comment?: string }
  /** A comment that goes by itself: sent again under its id it is there once. */
  sending?: { text: string; id: string }
}

export type Forwarding = {
  /** In this order. */
  messages: readonly MessageView[]
  targets: readonly { id: string }[]
  comment: string
  hideAuthor: boolean
  /** Who stands on the copy as its author. */
  sourceOf: (message: MessageView) => string | null
  fromChannel: boolean
  /** By chat; it grows. Give the same again to go on after a failure. */
  reached?: Map<string, Reached>
}

/** Chats in which a comment may still be laid by for the next forward. */
const laidBy = new Set<string>()
onAccountLeft(() => laidBy.clear())

async function withdraw(api: MessengerApi, chatId: string) {
  await api.stageForwardComment(chatId, '')
  laidBy.delete(chatId)
}

/** Whether the comment goes out with the next forward; else it has to go by itself. */
async function layBy(api: MessengerApi, chatId: string, comment: string) {
  // Also when only the answer is lost.
  laidBy.add(chatId)
  const done = await api.stageForwardComment(chatId, comment)
  if (!done) laidBy.delete(chatId)
  return done
}

function noteCopy(
  api: MessengerApi,
  order: Forwarding,
  reached: Reached,
  message: MessageView,
  copyId: string,
) {
  const { hideAuthor, fromChannel } = order
  reached.copies.set(message.id, copyId)
  if (!hideAuthor && (fromChannel || isForwarded(message)))
    void api.setForwardLink(copyId, message.id).catch(() => {})
}

/** The server's time is only guessed here. */
const SPREAD_MS = 2000

async function findLost(api: MessengerApi, chatId: string, order: Forwarding, reached: Reached) {
  const { lost, copies } = reached
  if (!lost) return
  const { message, after, comment } = lost
  const known = new Set(copies.values())
  const copy = (await api.listMessages(chatId, { after })).find(
    ({ id, mine, body }) => mine && body === message.body && !known.has(id),
  )
  reached.lost = undefined
  if (!copy) return
  noteCopy(api, order, reached, message, copy.id)
  if (comment) reached.comment = comment
}

function stepsTo(chatId: string, held: () => MessengerApi, order: Forwarding, reached: Reached) {
  const { comment, hideAuthor, sourceOf, fromChannel } = order
  const missing = order.messages.filter(({ id }) => !reached.copies.has(id))

  async function begin() {
    if (laidBy.has(chatId)) await withdraw(held(), chatId)
    if (comment && reached.comment !== comment && !(await layBy(held(), chatId, comment))) {
      if (reached.sending?.text !== comment) reached.sending = { text: comment, id: newUuid() }
      await held().sendMessage(chatId, comment, null, null, null, null, reached.sending.id)
      reached.comment = comment
    }
  }
  async function forward(message: MessageView) {
    const after = new Date(serverNow() - SPREAD_MS).toISOString()
    const api = held()
    const source = sourceOf(message)
    // A channel's post names its channel alone, not who wrote it.
    const isPost = fromChannel && source && !isForwarded(message)
    const original = isPost ? { ...message, forwardedName: source } : message
    const copying = api.forwardMessage(original, chatId, source, null, hideAuthor)
    const copy = await copying.catch(error => {
      // Media are looked for by their files.
      if (isNetworkError(error) && !message.attachment && !message.mediaMissing)
        reached.lost = { message, after, comment: laidBy.has(chatId) ? comment : undefined }
      throw error
    })
    if (laidBy.delete(chatId)) reached.comment = comment
    noteCopy(api, order, reached, message, copy.id)
  }
  const steps = missing.map(message => () => forward(message))
  return steps.length && (comment || laidBy.has(chatId)) ? [begin, ...steps] : steps
}

/** Forwards messages to one chat after another. It ends with the first failure. */
export async function forwardMany(api: MessengerApi, order: Forwarding) {
  const { targets, reached = new Map<string, Reached>() } = order
  const stillMine = accountScope(api)
  const held = () => {
    if (!stillMine()) throw new Error('account_left')
    return api
  }
  for (const { id } of targets) {
    const there: Reached = reached.get(id) ?? { copies: new Map() }
    reached.set(id, there)
    try {
      await findLost(held(), id, order, there)
      // After the texts that still wait to be sent there.
      await sendInTime(id, stepsTo(id, held, order, there))
    } catch (error) {
      if (stillMine() && laidBy.has(id)) await withdraw(api, id).catch(() => {})
      throw error
    }
  }
}
