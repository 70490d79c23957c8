const LIVES_MS = 60_000

/** A message that was to be deleted on another screen: the chat that shows it asks how. */
let request: { conversationId: string; messageId: string; at: number } | null = null

const isAlive = ({ at }: { at: number }) => Date.now() - at <= LIVES_MS

export function requestDelete(conversationId: string, messageId: string) {
  request = { conversationId, messageId, at: Date.now() }
}

export const peekDeleteRequest = (conversationId: string): string | null =>
  request?.conversationId === conversationId && isAlive(request) ? request.messageId : null

export function takeDeleteRequest(conversationId: string): string | null {
  const messageId = peekDeleteRequest(conversationId)
  if (request?.conversationId === conversationId) request = null
  return messageId
}
