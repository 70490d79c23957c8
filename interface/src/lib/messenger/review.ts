/*
 * Decides whether this is a good moment to ask for a store rating, from a small record of use. The
 * record is read from JSON text by parseReview, and the note functions change it by returning a
 * new one, so the caller has to keep and store what they return. reviewVerdict then weighs the
 * record and the present context against REVIEW_RULES and alters neither. The time always comes in
 * as an argument; nothing here reads the clock.
 */
import { isPlain, listOf } from './untrusted'

const SECOND = 1000
const MINUTE = 60 * SECOND
const DAY = 24 * 60 * MINUTE

/** When a person may be asked to rate the app in a store. */
export const REVIEW_RULES = {
  /** Since the app was first seen. */
  minAgeMs: 7 * DAY,
  minSent: 30,
  minDays: 3,
  minSessionMs: 3 * MINUTE,
  /** After a message that failed. */
  failQuietMs: 30 * MINUTE,
  /** Between two times. */
  gapMs: 120 * DAY,
  maxAsks: 3,
  recentSendMs: 10 * MINUTE,
  goodCallMs: MINUTE,
} as const

/**
 * This must not fall below REVIEW_RULES.minDays, or "few-days" would apply for ever.
 */
const DAYS_KEPT = 10

/** Times in milliseconds since 1970, 0 for never. */
export type ReviewState = {
  v: 1
  firstSeen: number
  /** Local dates of use, as 2026-03-01. */
  days: string[]
  sent: number
  media: number
  calls: number
  lastSentAt: number
  lastFailAt: number
  asks: number[]
}

export const emptyReview = (now: number): ReviewState => ({
  v: 1,
  firstSeen: now,
  days: [],
  sent: 0,
  media: 0,
  calls: 0,
  lastSentAt: 0,
  lastFailAt: 0,
  asks: [],
})

/**
 * Number.isFinite converts nothing, so the text "5" gives 0, just as NaN does; -1 gives 0 and 2.7
 * gives 2.
 */
const wholeOf = (value: unknown) => (Number.isFinite(value) ? Math.max(0, Math.floor(value as number)) : 0)

export function parseReview(text: string | null | undefined, now: number): ReviewState {
  const fresh = emptyReview(now)
  let stored: unknown
  try {
    stored = JSON.parse(text ?? '')
  } catch {
    return fresh
  }
  // A record with another version is dropped whole, which also starts the minimum age over from
  // now.
  if (!isPlain(stored) || stored.v !== 1) return fresh
  const firstSeen = wholeOf(stored.firstSeen)
  const isDay = (day: unknown): day is string => typeof day === 'string' && /^\d{4}-\d\d-\d\d$/.test(day)
  // A first sight of 0 or in the future becomes now. Asks of 0 are dropped, since they would
  // otherwise count towards maxAsks: [0, 5] leaves [5].
  return {
    v: 1,
    firstSeen: firstSeen > 0 && firstSeen <= now ? firstSeen : now,
    days: listOf(stored.days).filter(isDay).slice(-DAYS_KEPT),
    sent: wholeOf(stored.sent),
    media: wholeOf(stored.media),
    calls: wholeOf(stored.calls),
    lastSentAt: wholeOf(stored.lastSentAt),
    lastFailAt: wholeOf(stored.lastFailAt),
    asks: listOf(stored.asks).map(wholeOf).filter(Boolean),
  }
}

/**
 * Uses the local calendar and pads month and day, so that the result has the form parseReview
 * accepts; getMonth counts from 0, hence the 1.
 */
export function dayOf(ms: number): string {
  const date = new Date(ms)
  const two = (value: number) => String(value).padStart(2, '0')
  return `${date.getFullYear()}-${two(date.getMonth() + 1)}-${two(date.getDate())}`
}

export function noteDay(state: ReviewState, now: number): ReviewState {
  const day = dayOf(now)
  // A day already noted returns the very same object. An eleventh day pushes out the oldest.
  return state.days.includes(day) ? state : { ...state, days: [...state.days, day].slice(-DAYS_KEPT) }
}

export const noteSent = (state: ReviewState, now: number, withMedia: boolean): ReviewState => ({
  ...state,
  sent: state.sent + 1,
  media: state.media + (withMedia ? 1 : 0),
  lastSentAt: now,
})

export const noteFail = (state: ReviewState, now: number): ReviewState => ({ ...state, lastFailAt: now })

/** Only a call that lasted counts. */
export function noteCall(state: ReviewState, durationMs: number): { state: ReviewState; good: boolean } {
  const good = durationMs >= REVIEW_RULES.goodCallMs
  return { state: good ? { ...state, calls: state.calls + 1 } : state, good }
}

export const noteAsked = (state: ReviewState, now: number): ReviewState => ({
  ...state,
  asks: [...state.asks, now],
})

type ReviewContext = {
  now: number
  platform: string
  locked: boolean
  inCall: boolean
  recording: boolean
  sessionStart: number
  /** What has just happened. */
  moment: string
}

/** Whether to ask now; else the first reason against it. */
export function reviewVerdict(state: ReviewState, context: ReviewContext): { show: boolean; why: string } {
  const { now, platform } = context
  // The last entry is the latest ask because noteAsked appends. If it lies after now, as when the
  // clock was set back, it counts as recent too.
  const lastAsk = state.asks.at(-1)
  const inChats = context.moment === 'chats'
  const rules = REVIEW_RULES
  // The order is part of the result: the first row that applies gives the reason. A lastFailAt of
  // 0 lies so far back that it passes the quiet time.
  const reasons: [boolean, string][] = [
    [platform !== 'ios' && platform !== 'android', 'platform'],
    [state.asks.length >= rules.maxAsks, 'asked-max'],
    [lastAsk !== undefined && (lastAsk > now || now - lastAsk < rules.gapMs), 'asked-recently'],
    [now - state.firstSeen < rules.minAgeMs, 'too-new'],
    [state.sent < rules.minSent, 'few-messages'],
    [state.days.length < rules.minDays, 'few-days'],
    [!state.calls && !state.media, 'no-call-or-photo'],
    [context.locked, 'locked'],
    [context.inCall, 'in-call'],
    [context.recording, 'recording'],
    [now - context.sessionStart < rules.minSessionMs, 'session-young'],
    [now - state.lastFailAt < rules.failQuietMs, 'after-failure'],
    [inChats && (!state.lastSentAt || now - state.lastSentAt > rules.recentSendMs), 'nothing-sent-now'],
    [inChats && state.lastFailAt >= state.lastSentAt, 'after-failure'],
  ]
  const against = reasons.find(([applies]) => applies)
  return against ? { show: false, why: against[1] } : { show: true, why: 'ok' }
}
