import type { MessageView } from './records/message'

/** A developer sets it in the console, to see why a message came late. */
export const chatDiagOn = () => (globalThis as { __velmoChatDiag?: unknown }).__velmoChatDiag === true

export function chatDiag(event: string, chatId: string, data?: object) {
  if (!chatDiagOn()) return
  const details = data ? ` ${JSON.stringify(data)}` : ''
  console.log(`[chat-diag] ${new Date().toISOString()} ${event} c=${chatId}${details}`)
}

/** The last messages, short: the start of the id and the time of day. */
export const diagIds = (messages: readonly MessageView[], count = 3) =>
  messages.slice(-count).map(({ id, createdAt }) => `${id.slice(0, 8)}@${createdAt.slice(11, 23)}`)
