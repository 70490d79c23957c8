import { accountScope } from './account-scope'
import type { MessengerApi } from './api'
import { newUuid } from './ids'
import { sendInTime } from './send-in-time'

/** What has gone to which chat, by chat and text: sent again under its id, a text is there once. */
export type SentTexts = Map<string, { id: string; arrived: boolean }>

const keyOf = (chatId: string, text: string) => `${chatId} ${text}`

export const hasArrived = (sent: SentTexts, chatId: string, text: string) =>
  sent.get(keyOf(chatId, text))?.arrived === true

/**
 * Sends the same texts, in this order, to one chat after another. It ends with the first failure; give the same `sent`
 * again to go on.
 */
export async function sendToMany(
  api: MessengerApi,
  texts: readonly string[],
  targets: readonly { id: string }[],
  sent: SentTexts,
) {
  const stillMine = accountScope(api)
  async function send(chatId: string, text: string) {
    const key = keyOf(chatId, text)
    const message = sent.get(key) ?? { id: newUuid(), arrived: false }
    sent.set(key, message)
    if (message.arrived) return
    if (!stillMine()) throw new Error('account_left')
    await api.sendMessage(chatId, text, null, null, null, null, message.id)
    message.arrived = true
  }
  for (const { id } of targets)
    await sendInTime(
      id,
      texts.map(text => () => send(id, text)),
    )
}
