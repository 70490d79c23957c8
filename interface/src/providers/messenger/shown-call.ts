import { sameFields } from '@/lib/messenger/same-fields'
import { createStore, useStore } from '@/lib/store'

/** The call on the call screen, for the bar that leads back to it. */
export type ActiveCallInfo = {
  conversationId: string
  title: string
  video: boolean
  /** It joined a call that ran already. */
  joining: boolean
  /** When it connected, by the page's own clock. */
  since: number
}

const shown = createStore<ActiveCallInfo | null>(null)

export function setActiveCall(call: ActiveCallInfo | null) {
  const known = shown.get()
  if (!call || !known || !sameFields(call, known)) shown.set(call)
}

export const activeCall = shown.get
export const useActiveCall = () => useStore(shown)
