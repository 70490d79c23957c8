import { createStore, type Readable, useStore } from '@/lib/store'

/** What whoever else calls meanwhile has to know of the call that this page is in. */
export type RunningCall = {
  conversationId: string
  /** Null until it has started. */
  id: Readable<string | null>
  /** I have started it, and nobody has answered yet. */
  isRinging: () => boolean
  /** Goes over to the call with which the other side has rung at the same time. */
  joinInstead: (callId: string) => void
  /** Puts its screen in front. */
  show: () => void
}

const running = createStore<RunningCall | null>(null)

export const runningCall = running.get
export const useRunningCall = () => useStore(running)

/** Until the answer is called. */
export function setRunningCall(call: RunningCall): () => void {
  running.set(call)
  return () => {
    if (running.get() === call) running.set(null)
  }
}
