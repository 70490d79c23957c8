/** Runs each time the network seems to be back; the answer ends it. */
export function onNetworkBack(back: (reason: string) => void): () => void {
  const online = () => back('online')
  globalThis.addEventListener?.('online', online)
  return () => globalThis.removeEventListener?.('online', online)
}

/** Whether answers take so long that background work should step back. Nothing measures them yet. */
export const slowLink = (): boolean => false
