import { askWhileSeen } from '@/lib/app-active'
import {
  isUnsentTextGone,
  onUnsentTextsRestored,
  readUnsentTexts,
  type UnsentText,
} from '@/lib/drafts/unsent-texts'
import { accountScope, onAccountLeft } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import { markEffectSeen } from '@/lib/messenger/effects'
import { isDraft, readChatKey } from '@/lib/messenger/ids'
import type { MessageView } from '@/lib/messenger/records/message'
import { DRAFT_SEND_IDS, entryId, inOrderFor, REFUSALS, UNSENT } from '@/lib/messenger/send-queue'
import { onNetworkBack } from '@/lib/net-wake'
import { serverNow } from '@/lib/server-time'
import { listsAnswered } from '@/providers/messenger/chat-list/answered'
import { outboxOf } from './outbox'
import { heldApi } from './turns'
import { gotLost, isWithdrawn, takeBackLeft, whileWanted } from './withdrawals'

const BY_ITSELF = 3
const TOO_OLD_MS = 3_600_000

/** Client id → how often a text that the server refuses was sent again without being asked to. */
const resent = new Map<string, number>()
/** Drafts that never got through. The server has refused none of them. */
const lost = new Set<string>()
onAccountLeft(() => {
  resent.clear()
  lost.clear()
})

/** Fails when the text doesn't get there; it then waits as "not sent". */
async function sendNow(draftId: string, api: MessengerApi) {
  const unsent = UNSENT.get(draftId)
  const clientId = DRAFT_SEND_IDS.get(draftId)
  if (!unsent || !clientId) return
  const { chatKey, message } = unsent
  const { conversationId, topicId = null } = readChatKey(chatKey)
  const outbox = outboxOf(chatKey)
  if (isUnsentTextGone(draftId)) return outbox.drop(draftId)

  const stillMine = accountScope(api)
  outbox.change(draftId, { status: 'pending' })
  lost.delete(draftId)
  REFUSALS.delete(draftId)
  try {
    const { body, replyQuote = null, effect = null, stickers = [] } = message
    const replyToId = message.replyToId && !isDraft(message.replyToId) ? message.replyToId : null
    // It has played already, and may come back by another way than the answer.
    if (effect) markEffectSeen([clientId])
    const sent = await whileWanted(draftId, signal =>
      api.sendMessage(
        conversationId,
        body,
        replyToId,
        topicId,
        replyToId && replyQuote,
        effect,
        clientId,
        stickers,
        signal,
      ),
    )
    if (!stillMine()) return
    if (effect) markEffectSeen([sent.id])
    // Only deleted texts are empty: it had arrived before, and somebody has deleted it since.
    if (sent.body) outbox.replace(message, { ...sent, effect: sent.effect ?? effect }, api, true)
    else outbox.drop(draftId)
    DRAFT_SEND_IDS.delete(draftId)
  } catch (error) {
    if (!stillMine()) return
    // Only the answer was lost: the message itself has come by another way.
    if (entryId(clientId) === draftId) {
      outbox.drop(draftId)
      DRAFT_SEND_IDS.delete(draftId)
      return
    }
    // What arrived all the same is deleted by whoever took it back.
    if (!UNSENT.has(draftId)) return
    if (gotLost(error)) lost.add(draftId)
    outbox.fail(message, error)
    throw error
  }
}

/** Sends a text after all that were typed before it in the same chat. */
export function sendText(draftId: string, chatId: string, api: () => MessengerApi): Promise<void> {
  const unsent = UNSENT.get(draftId)
  if (unsent) outboxOf(unsent.chatKey).change(draftId, { status: 'pending' })
  return inOrderFor(chatId, async () => {
    for (const [earlier, { chatKey }] of [...UNSENT]) {
      if (earlier === draftId) break
      if (!lost.has(earlier) || readChatKey(chatKey).conversationId !== chatId) continue
      try {
        await sendNow(earlier, api())
      } catch (error) {
        if (!gotLost(error)) continue
        lost.add(draftId)
        if (unsent) outboxOf(unsent.chatKey).fail(unsent.message, error)
        throw error
      }
    }
    await sendNow(draftId, api())
  })
}

/**
 * Sends what the account still has to send, whatever is open: now, when the network is back, and with each list of
 * chats that loads. Only the person knows whether a text of long ago is still to go out.
 */
export function followTexts(api: MessengerApi): () => void {
  if (api.mode !== 'online') return () => {}
  const stillMine = accountScope(api)
  const held = heldApi({ around: { api } })
  const send = (draftId: string, chatKey: string) =>
    void sendText(draftId, readChatKey(chatKey).conversationId, held).catch(() => {})

  function takeUp({ chatKey, clientId, message }: UnsentText) {
    if (UNSENT.has(message.id)) return
    const isOld = serverNow() - Date.parse(message.createdAt) > TOO_OLD_MS
    DRAFT_SEND_IDS.set(message.id, clientId)
    outboxOf(chatKey).takeUp({ ...message, status: isOld ? 'failed' : 'pending' })
    if (!isOld) return send(message.id, chatKey)
    resent.set(clientId, BY_ITSELF)
    void findSent(chatKey, clientId, message)
  }
  /** Perhaps only its answer was lost. */
  async function findSent(chatKey: string, clientId: string, message: MessageView) {
    const { conversationId } = readChatKey(chatKey)
    const [sent] = await api.messagesByIds(conversationId, [clientId]).catch(() => [])
    // Sent anew meanwhile, it waits as another draft.
    const isMeant = UNSENT.has(message.id) || isWithdrawn(message.id)
    if (sent && stillMine() && isMeant) outboxOf(chatKey).replace(message, sent, api, true)
  }
  const takeUpAll = () => {
    if (!stillMine()) return
    for (const text of readUnsentTexts()) takeUp(text)
    takeBackLeft(api)
    for (const [draftId, { chatKey }] of [...UNSENT])
      if (isWithdrawn(draftId)) outboxOf(chatKey).drop(draftId)
  }

  /** Those that were refused have few tries, and a list comes each minute. */
  function sendAgain(refusedToo: boolean) {
    for (const [draftId, { chatKey, message }] of [...UNSENT]) {
      const clientId = DRAFT_SEND_IDS.get(draftId)
      if (message.status !== 'failed' || !clientId) continue
      if (!refusedToo && !lost.has(draftId)) continue
      const times = resent.get(clientId) ?? 0
      if (!lost.has(draftId)) resent.set(clientId, times + 1)
      if (lost.has(draftId) || times < BY_ITSELF) send(draftId, chatKey)
      else void findSent(chatKey, clientId, message)
    }
  }

  takeUpAll()
  onUnsentTextsRestored(takeUpAll)
  const stops = [
    // A tab that was closed meanwhile has left its own.
    askWhileSeen(takeUpAll),
    onNetworkBack(() => {
      if (stillMine()) sendAgain(true)
    }),
    listsAnswered.subscribe(() => {
      if (stillMine()) sendAgain(false)
    }),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}
