import { activeCallIdIn, requestHangUp } from './held-calls'

const VALID_MS = 60_000

/** Lets one call screen open. */
export type CallIntent = { conversationId: string; callId: string | null; at: number }

let pending: CallIntent | null = null

/** Call it right before opening the call screen: one that is opened by an old link alone must start no call. */
export function allowCall(conversationId: string, callId: string | null = null) {
  const held = activeCallIdIn(conversationId)
  if (callId && held && held.toLowerCase() !== callId.toLowerCase()) requestHangUp(held)
  pending = { conversationId, callId, at: Date.now() }
}

/** For the call screen, once: whatever was allowed is used up. */
export function takeCallIntent(conversationId: string): { callId: string | null } | null {
  const intent = pending
  pending = null
  const valid = intent?.conversationId === conversationId && Date.now() - intent.at < VALID_MS
  return valid ? { callId: intent.callId } : null
}
