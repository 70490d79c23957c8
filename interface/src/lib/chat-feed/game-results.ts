type Listener = (result: string) => void

const listeners = new Map<string, Listener>()

/** Only the one who came last is told. */
export function listenGameResults(conversationId: string, listener: Listener): () => void {
  listeners.set(conversationId, listener)
  return () => {
    if (listeners.get(conversationId) === listener) listeners.delete(conversationId)
  }
}

/** False when no open chat has taken it: then the game sends it by itself. */
export function deliverGameResult(conversationId: string, result: string): boolean {
  const listener = listeners.get(conversationId)
  listener?.(result)
  return listener !== undefined
}
