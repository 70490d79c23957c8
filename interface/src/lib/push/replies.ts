/*
 * Turns a press on a notification's reply button into a message reply and tracks it, so that a
 * second report of the same press can be recognised. `replyOf` checks the outside data and builds
 * a key, and `claimReply` looks that key up in a ledger with a `done` list and a `pending` map. A
 * fresh reply becomes pending under an owner, and `finishReply` moves its key to `done`. Entries
 * of another owner are orphans, and their age decides between sending again and keeping a draft.
 * The ledger functions are pure: the caller must keep the ledger they return, or the claim is
 * lost.
 */
import {
  type Fields,
  fieldsOf,
  finish,
  isCertainRefusal,
  type Ledger,
  parseStored,
  readResponse,
  safeId,
  withPending,
} from './response'

// A reply typed into a notification is sent once, although the app may be ended in the middle and told of it again.

export const REPLY_CATEGORY = 'message'
export const REPLY_ACTION = 'reply'
/**
 * Ten minutes in milliseconds. The comparison is strict: an orphan aged 599_999 is sent again, one
 * aged 600_000 becomes a draft.
 */
export const ORPHAN_RESEND_MS = 600_000
export const ORPHAN_GIVE_UP_MS = 86_400_000
/**
 * `lookupSince` goes back this far from the notification's time, or from `startedAt` when that
 * time is 0.
 */
export const LOOKBACK_MS = 600_000
export const REPLIES_KEY = 'velmo.reply.ledger'

export type ReplyStrings = {
  action: string
  send: string
  placeholder: string
  failedTitle: string
  read: string
}

export const FALLBACK_STRINGS: ReplyStrings = {
  action: 'Reply',
  send: 'Send',
  placeholder: 'Message',
  failedTitle: 'Reply not sent',
  read: 'Mark as Read',
}

export const replyStringsFrom = ({ action, send, placeholder, failedTitle, read }: ReplyStrings) => ({
  action,
  send,
  placeholder,
  failedTitle,
  read: read.trim() ? read : FALLBACK_STRINGS.read,
})

/**
 * Missing, unreadable or partly valid input still gives a full set of texts. Empty text makes
 * `JSON.parse` throw, which leaves `stored` empty.
 */
export function parseStrings(text?: string | null): ReplyStrings {
  let stored: Fields = {}
  try {
    stored = fieldsOf(JSON.parse(text ?? ''))
  } catch {}
  // Going through the fallback's names drops unknown stored fields and replaces blank or non-text
  // values one by one.
  const entries = Object.entries(FALLBACK_STRINGS).map(([name, fallback]) => {
    const value = stored[name]
    return [name, typeof value === 'string' && value.trim() ? value : fallback]
  })
  return Object.fromEntries(entries)
}

export type NotificationReply = {
  key: string
  conversationId: string
  text: string
  replyTo: string | null
  messageId: string | null
  topicId: string | null
  recipientId: string | null
  /** When the notification came; 0: unknown. */
  at: number
}
/**
 * The key is left out because it is already the property name in `pending`.
 */
type Pending = Omit<NotificationReply, 'key'> & { owner: string; startedAt: number }
export type ReplyLedger = Ledger<Pending>

/** Some platforms tell seconds, others milliseconds. */
export function dateMs(value: unknown): number {
  const number = typeof value === 'number' || typeof value === 'string' ? Number(value) : 0
  if (!Number.isFinite(number) || number <= 0) return 0
  // The border is 1e12: 1_700_000_000 is taken as seconds and becomes 1_700_000_000_000, which
  // would itself pass unchanged.
  return Math.round(number < 1e12 ? number * 1000 : number)
}

/** FNV-1a over the text's code units. */
function hash(text: string): string {
  let sum = 2166136261
  for (let at = 0; at < text.length; at++) sum = Math.imul(sum ^ text.charCodeAt(at), 16777619)
  // The shift makes the signed 32-bit result unsigned, and the padding keeps it at eight hex
  // digits.
  return (sum >>> 0).toString(16).padStart(8, '0')
}

export function replyOf(response: unknown): NotificationReply | null {
  const told = readResponse(response)
  // `typed` is already trimmed, so a reply of spaces alone ends here too.
  if (told?.action !== REPLY_ACTION || !told.typed) return null
  const { identifier, conversationId, data, typed: text } = told
  // An unusable date becomes 0, which still gives the same key each time the same response is
  // read.
  const at = dateMs(told.date)
  const messageId = safeId(data.messageId)
  return {
    key: [identifier, at, conversationId, `${text.length}:${hash(text)}`].join('|'),
    conversationId,
    text,
    replyTo: messageId,
    messageId,
    topicId: safeId(data.topicId),
    recipientId: safeId(data.recipientId),
    at,
  }
}

type Reply = Omit<NotificationReply, 'key'>

/** As it goes into `messages`. */
export const replyRow = (senderId: string, { conversationId, text, replyTo, topicId }: Reply) => ({
  conversation_id: conversationId,
  sender_id: senderId,
  body: text,
  reply_to: replyTo,
  ...(topicId && { topic_id: topicId }),
})

/**
 * `safeId` lets no `~` through, so a conversation `c1` with topic `t1`, stored as `c1~t1`, cannot
 * collide with a plain conversation id.
 */
export const replyDraftKey = ({ conversationId, topicId }: Reply) =>
  topicId ? `${conversationId}~${topicId}` : conversationId

/** It may have been stored all the same: look for it before it is sent again. */
export const uncertainFailure = (error: { code?: string } | null | undefined, status?: number) =>
  Boolean(error) && !isCertainRefusal(error, status)

/**
 * Compares the whole text only. Conversation, sender and time have to be settled by the choice of
 * rows.
 */
export const foundReply = (rows: readonly { body?: string | null }[], text: string) =>
  rows.some(({ body }) => body === text)

export const parseLedger = (text?: string | null): ReplyLedger => parseStored(text)

/** `busy`: it is being sent here. `orphan`: whoever began to send it has gone. */
export function claimReply(ledger: ReplyLedger, reply: NotificationReply, owner: string, now: number) {
  const { key, ...entry } = reply
  // Checked before `pending`, so a finished reply is not claimed again while its key is among
  // those that `done` still holds.
  if (ledger.done.includes(key)) return { ledger, verdict: 'done' as const }
  if (Object.hasOwn(ledger.pending, key))
    return { ledger, verdict: ledger.pending[key]!.owner === owner ? ('busy' as const) : ('orphan' as const) }
  return { ledger: withPending(ledger, key, { ...entry, owner, startedAt: now }), verdict: 'fresh' as const }
}

export const finishReply = (ledger: ReplyLedger, key: string): ReplyLedger => finish(ledger, key)

/**
 * Takes over an orphan but keeps its `startedAt`, so its age goes on counting from the first
 * attempt. An unknown key returns the ledger as it was.
 */
export function ownReply(ledger: ReplyLedger, key: string, owner: string): ReplyLedger {
  const entry = Object.hasOwn(ledger.pending, key) && ledger.pending[key]
  return entry ? withPending(ledger, key, { ...entry, owner }) : ledger
}

export const orphansOf = ({ pending }: ReplyLedger, owner: string) =>
  Object.entries(pending)
    .filter(([, entry]) => entry.owner !== owner)
    .map(([key, entry]) => ({ key, entry }))

/**
 * `parseStored` checks only `conversationId`. An entry without `startedAt` gives NaN here, and
 * both comparisons then fail: it becomes a draft and cannot wait.
 */
const ageOf = ({ startedAt }: Pending, now: number) => now - startedAt

/** An old one may no longer be meant: it becomes a draft. */
export const orphanPlan = (entry: Pending, now: number) =>
  ageOf(entry, now) < ORPHAN_RESEND_MS ? 'resend' : 'draft'

export const orphanCanWait = (entry: Pending, now: number) => ageOf(entry, now) < ORPHAN_GIVE_UP_MS

/** From when on a stored message may be this reply. */
export const lookupSince = ({ at, startedAt }: Pick<Pending, 'at' | 'startedAt'>, now: number) =>
  new Date((at || startedAt || now) - LOOKBACK_MS).toISOString()
