/*
 * Turns a press on a notification's "read" or "heart" into an action that is carried out once.
 * `actionOf` checks the system's answer and builds a key, `claimAction` notes that key as pending,
 * and `finishAction` marks it done. The functions change nothing outside themselves: the caller
 * has to keep the ledger they return. `pendingPlan` then sorts what was left pending into retries
 * and leftovers.
 */
import {
  finish,
  isCertainRefusal,
  type Ledger,
  parseStored,
  readResponse,
  safeId,
  withPending,
} from './response'

// Each "read" and each heart of a notification counts once, however often the system tells of it.

export const READ_ACTION = 'read'
export const HEART_ACTION = 'heart'
export const HEART = '❤️'
export const CHANNEL_CATEGORY = 'channel'
export const ACTION_GIVE_UP_MS = 86_400_000
export const ACTIONS_KEY = 'velmo.push-actions'

export type NotificationAction = {
  key: string
  action: typeof READ_ACTION | typeof HEART_ACTION
  conversationId: string
  messageId: string | null
  recipientId: string | null
  identifier: string
}
type Pending = NotificationAction & { startedAt: number }
export type ActionLedger = Ledger<Pending>

export function actionOf(response: unknown): NotificationAction | null {
  const told = readResponse(response)
  if (!told || (told.action !== READ_ACTION && told.action !== HEART_ACTION)) return null
  const { action, identifier, conversationId, data, date } = told
  const messageId = safeId(data.messageId)
  // A heart needs a message to sit on; a "read" concerns the conversation and does without.
  if (action === HEART_ACTION && !messageId) return null
  return {
    key: [action, identifier, date ?? '', conversationId].join('|'),
    action,
    conversationId,
    messageId,
    recipientId: safeId(data.recipientId),
    identifier,
  }
}

export const parseActionLedger = (text?: string | null): ActionLedger => parseStored(text)

/**
 * A key that is pending or done is "known", and the ledger comes back as it was. Only for "fresh"
 * is there a new ledger to store.
 */
export function claimAction(ledger: ActionLedger, action: NotificationAction, now: number) {
  const known = ledger.done.includes(action.key) || Object.hasOwn(ledger.pending, action.key)
  return known
    ? { ledger, verdict: 'known' as const }
    : { ledger: withPending(ledger, action.key, { ...action, startedAt: now }), verdict: 'fresh' as const }
}

export const finishAction = (ledger: ActionLedger, key: string): ActionLedger => finish(ledger, key)

/** What to try again, and what has become too old for it. */
export function pendingPlan({ pending }: ActionLedger, now: number) {
  // An entry from the future, as after the clock was set back, counts as too old. So does one of
  // exactly 24 hours: started at hour 1, it is retried at hour 2 and dropped at hour 25.
  const isYoung = ({ startedAt }: Pending) => startedAt <= now && now - startedAt < ACTION_GIVE_UP_MS
  const entries = Object.entries(pending)
  return {
    retry: entries.filter(([, entry]) => isYoung(entry)).map(([, entry]) => entry),
    drop: entries.filter(([, entry]) => !isYoung(entry)).map(([key]) => key),
  }
}

/** 23505: the heart is there already. */
export function reactionOutcome(error: { code?: string } | null | undefined, status?: number) {
  if (!error || error.code === '23505') return 'ok'
  return isCertainRefusal(error, status) ? 'drop' : 'retry'
}

/**
 * A badge of 5 with 2 read and one more gives 2. A badge that is no finite number counts as 0, a
 * negative `read` can't raise the result, and it never falls below zero.
 */
export function badgeAfterRead(badge: number, read: number, oneMore: boolean): number {
  const shown = Number.isFinite(badge) ? Math.max(0, Math.trunc(badge)) : 0
  return Math.max(0, shown - Math.max(0, read) - (oneMore ? 1 : 0))
}
