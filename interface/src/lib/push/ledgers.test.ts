/*
 * Checks the bookkeeping that keeps notification actions and typed replies from being carried out
 * twice. Made-up system responses go through `actionOf` or `replyOf`, are claimed in a ledger, and
 * are claimed again to see the second attempt recognised. Time is passed in as a number, so a day
 * goes by without waiting. The tables at the end cover server answers, dates and badges.
 */
import { expect, it } from 'vitest'
import {
  actionOf,
  badgeAfterRead,
  claimAction,
  finishAction,
  parseActionLedger,
  pendingPlan,
  reactionOutcome,
} from './actions'
import {
  claimReply,
  dateMs,
  finishReply,
  orphanPlan,
  parseLedger,
  replyOf,
  uncertainFailure,
} from './replies'

const chat = '0b1c'
/**
 * `more` lands beside the action, as `userText` does; `data` is merged into the content and can
 * override the conversation.
 */
const response = (actionIdentifier: string, more: object = {}, data: object = {}) => ({
  actionIdentifier,
  ...more,
  notification: {
    date: 1_700_000_000,
    request: { identifier: 'n1', content: { data: { conversationId: chat, ...data } } },
  },
})
const HOUR = 3_600_000

it('runs each action of a notification once, and gives up after a day', () => {
  const read = actionOf(response('read'))!
  // Stored text that can't be parsed gives an empty ledger instead of throwing.
  const first = claimAction(parseActionLedger('not JSON'), read, HOUR)
  const stored = parseActionLedger(JSON.stringify(first.ledger))
  expect([first.verdict, claimAction(stored, read, HOUR).verdict]).toEqual(['fresh', 'known'])
  expect(pendingPlan(stored, 2 * HOUR)).toEqual({ retry: [{ ...read, startedAt: HOUR }], drop: [] })
  // Claimed at hour 1 and looked at in hour 25: exactly 24 hours, and the limit itself is already
  // too old.
  expect(pendingPlan(stored, 25 * HOUR)).toEqual({ retry: [], drop: [read.key] })

  let ledger = finishAction(stored, read.key)
  expect(claimAction(ledger, read, HOUR).verdict).toBe('known')
  // The list of finished keys is bounded: fifty newer ones push the first out, and its action
  // would count as fresh again.
  for (let n = 0; n < 50; n++) ledger = finishAction(ledger, `${n}`)
  expect(claimAction(ledger, read, HOUR).verdict).toBe('fresh')
})

it('takes nothing from a notification that could not be ours', () => {
  expect(actionOf(response('heart'))).toBeNull()
  expect(actionOf(response('heart', {}, { messageId: 'm1' }))?.messageId).toBe('m1')
  // An id with path characters is refused, and the whole action with it.
  expect(actionOf(response('read', {}, { conversationId: '../x' }))).toBeNull()
  expect(replyOf(response('reply', { userText: '  ' }))).toBeNull()
  for (const odd of [null, 'read', { actionIdentifier: 'read' }]) expect(actionOf(odd)).toBeNull()
})

it('sends a typed reply once, whoever began to', () => {
  const reply = replyOf(response('reply', { userText: ' a ' }))!
  expect(reply).toMatchObject({
    text: 'a',
    at: 1_700_000_000_000,
    key: `n1|1700000000000|${chat}|1:e40c292c`,
  })
  const { ledger, verdict } = claimReply(parseLedger(null), reply, 'me', HOUR)
  const again = (owner: string) => claimReply(ledger, reply, owner, HOUR).verdict
  // While a reply is pending, its own owner finds it busy and another account finds an orphan.
  expect([verdict, again('me'), again('other')]).toEqual(['fresh', 'busy', 'orphan'])
  expect(claimReply(finishReply(ledger, reply.key), reply, 'me', HOUR).verdict).toBe('done')
  const entry = ledger.pending[reply.key]!
  // The border lies at ten minutes after the claim: one millisecond earlier the reply may still be
  // sent again, from then on it becomes a draft.
  expect([HOUR + 599_999, HOUR + 600_000].map(now => orphanPlan(entry, now))).toEqual(['resend', 'draft'])
})

// A 403 counts as a refusal only when a code comes with it; without one it is retried. 408 and 503
// are retried in spite of their code.
it.each([
  [{ code: '23505' }, 409, 'ok', false],
  [{ code: '42501' }, 403, 'drop', false],
  [{ code: 'x' }, 408, 'retry', true],
  [{}, 403, 'retry', true],
  [{ code: 'x' }, 503, 'retry', true],
  [null, 200, 'ok', false],
])('after %o with %i: %s', (error, status, outcome, uncertain) => {
  expect([reactionOutcome(error, status), uncertainFailure(error, status)]).toEqual([outcome, uncertain])
})

it('reads dates and badges however they come', () => {
  // Small numbers are taken as seconds and multiplied by 1000, while 1e12 already passes as
  // milliseconds. Whatever is no positive number becomes 0.
  expect([1_700_000_000, '1700000000', 1e12, 'abc', 0, -1].map(dateMs)).toEqual([
    1_700_000_000_000, 1_700_000_000_000, 1e12, 0, 0, 0,
  ])
  expect([
    badgeAfterRead(5, 2, true),
    badgeAfterRead(1, 3, false),
    badgeAfterRead(Number.NaN, 0, true),
  ]).toEqual([2, 0, 0])
})
