/*
 * Checks when a rating may be asked for, at a fixed local noon so that day strings and intervals
 * come out alike on each run. One record and one context pass all the rules, and each table row
 * spoils them a little to see which reason is given. The other tests cover reading stored text and
 * noting days and calls.
 */
import { expect, it } from 'vitest'
import { dayOf, emptyReview, noteCall, noteDay, parseReview, type ReviewState, reviewVerdict } from './review'

const MINUTE = 60_000
const DAY = 24 * 60 * MINUTE
const now = new Date(2026, 2, 9, 12).getTime()

/**
 * Messages and days lie exactly on their limits, 30 and 3, so one fewer of either is refused.
 */
const keen: ReviewState = {
  ...emptyReview(now - 8 * DAY),
  days: ['2026-03-07', '2026-03-08', '2026-03-09'],
  sent: 30,
  media: 1,
  lastSentAt: now - MINUTE,
}
const phone = {
  now,
  platform: 'ios',
  locked: false,
  inCall: false,
  recording: false,
  sessionStart: now - 5 * MINUTE,
  moment: 'chats',
}

// Rows that break two rules pin the order: three asks with nothing sent must answer "asked-max",
// not "few-messages".
it.each<[string, Partial<ReviewState>, Partial<typeof phone>]>([
  ['ok', {}, {}],
  ['platform', { asks: [1, 2, 3] }, { platform: 'web' }],
  ['asked-max', { asks: [1, 2, 3], sent: 0 }, {}],
  ['asked-recently', { asks: [now - 119 * DAY] }, {}],
  ['too-new', { firstSeen: now - 6 * DAY }, {}],
  ['few-messages', { sent: 29 }, {}],
  ['few-days', { days: [] }, {}],
  ['no-call-or-photo', { media: 0 }, {}],
  ['locked', {}, { locked: true, inCall: true }],
  ['session-young', {}, { sessionStart: now - 2 * MINUTE }],
  ['after-failure', { lastFailAt: now - 29 * MINUTE }, {}],
  ['nothing-sent-now', { lastSentAt: now - 11 * MINUTE }, {}],
  ['ok', { lastSentAt: now - 11 * MINUTE }, { moment: 'call' }],
])('answers "%s" first', (why, state, context) => {
  expect(reviewVerdict({ ...keen, ...state }, { ...phone, ...context })).toEqual({ show: why === 'ok', why })
})

it('takes from a stored state only what can be true', () => {
  expect(parseReview(JSON.stringify(keen), now)).toEqual(keen)
  for (const text of [null, '{half', '[]', '{"v":2,"sent":5}'])
    expect(parseReview(text, now)).toEqual(emptyReview(now))
  // Each field is repaired by itself: 2.7 becomes 2, while a first sight 1 ms ahead becomes now.
  const odd = {
    v: 1,
    firstSeen: now + 1,
    sent: 2.7,
    media: -1,
    calls: 'x',
    days: ['today', '2026-03-01'],
    asks: [0, 5],
  }
  expect(parseReview(JSON.stringify(odd), now)).toEqual({
    ...emptyReview(now),
    sent: 2,
    days: ['2026-03-01'],
    asks: [5],
  })
})

it('notes each day once and only calls that lasted', () => {
  expect(noteDay(noteDay(emptyReview(now), now), now + 1).days).toEqual([dayOf(now)])
  // The limit is inclusive: a call of 59 seconds leaves the count at 0, one of 60 raises it.
  expect([59_000, 60_000].map(ms => noteCall(keen, ms).state.calls)).toEqual([0, 1])
})
