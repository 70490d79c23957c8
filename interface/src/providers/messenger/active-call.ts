import { createStore } from '@/lib/store'

/** The call that is under way on this device; its screen may be covered by others. */
export type ActiveCallInfo = {
  conversationId: string
  title: string
  video: boolean
  /** It was answered here, not begun. */
  joining: boolean
  since: number
}

export const activeCall = createStore<ActiveCallInfo | null>(null)
