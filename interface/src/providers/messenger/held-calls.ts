import { createStore } from '@/lib/store'

type HeldCall = { conversationId: string; callId: { current: string | null } }

/** The calls whose media runs, oldest first; the first counts as the active one. */
export const heldCalls = createStore<readonly HeldCall[]>([])

export function holdActiveCall(conversationId: string, callId: HeldCall['callId']): () => void {
  const call = { conversationId, callId }
  heldCalls.set([...heldCalls.get(), call])
  return () => heldCalls.set(heldCalls.get().filter(each => each !== call))
}

export const activeCallConversation = () => heldCalls.get()[0]?.conversationId ?? null
export const subscribeActiveCall = heldCalls.subscribe
