/*
 * Tests which errors count as proof of dead keys, and how a switch to a saved account ends for
 * each kind of answer. A fake auth object hands out prepared answers one by one, and fake timers
 * let the waits between tries and the whole time budget pass at once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { keysRefused } from './keys-refused'
import { switchSession } from './switch'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const refusal = (status: number, code?: string) => ({ name: 'AuthApiError', status, code, message: '' })
const discarded = { name: 'AuthRefreshDiscardedError', status: 409, message: '' }
const offline = { name: 'AuthRetryableFetchError', status: 0, message: 'Failed to fetch' }

test('only a refusal proves that keys are dead', () => {
  const dead = [refusal(400), refusal(403), { name: 'AuthSessionMissingError', status: 400 }]
  const alive = [refusal(429), refusal(408), refusal(400, 'over_request_rate_limit'), refusal(500), offline]
  expect(dead.map(keysRefused)).toEqual([true, true, true])
  expect([...alive, discarded, null, undefined].some(keysRefused)).toBe(false)
})

type Answer = object | string | 'never'

/** Answers each refresh in turn: a text is the user it signs in. */
function authOf(answers: Answer[], present: { error?: unknown } = {}) {
  // Once the prepared answers run out, the refresh stays pending for good, like a server that is
  // silent.
  const refreshSession = vi.fn(() => {
    const answer = answers.shift() ?? 'never'
    if (answer === 'never') return new Promise(() => {})
    const session = typeof answer === 'string' ? { user: { id: answer } } : null
    return Promise.resolve({ data: { session }, error: session ? null : answer })
  })
  return { refreshSession, getSession: async () => ({ data: {}, ...present }) }
}

// Columns: the case, the answers in order, the expected kind and the number of refreshes. A busy
// server gets all three tries with a pause after the first and second, while silence uses up the
// budget within one.
test.each([
  ['a first success', ['bob'], 'switched', 1],
  ['dead keys', [refusal(400)], 'refused', 1],
  ['an answer about the present account', ['ann', 'bob'], 'switched', 2],
  ['a refresh that another one overtook', [discarded, 'bob'], 'switched', 2],
  ['a busy server', [refusal(429), refusal(429), refusal(429)], 'offline', 3],
  ['no answer at all', ['never'], 'offline', 1],
] as const)('%s', async (_, answers, kind, tries) => {
  // Copied, because the fake takes its answers off the array.
  const auth = authOf([...answers])
  const result = switchSession(auth as never, { id: 'bob', refreshToken: 't' })
  // The switch is awaited only after this, since its waits end by the fake clock alone. 20 seconds
  // are its default budget.
  await vi.advanceTimersByTimeAsync(20_000)
  expect(await result).toMatchObject({ kind })
  expect(auth.refreshSession).toHaveBeenCalledTimes(tries)
})

test('while the present session can’t be renewed nothing is tried: the client library would drop it', async () => {
  // The prepared refusal is never reached: a network error from getSession ends the switch before
  // any refresh.
  const auth = authOf([refusal(400)], { error: offline })
  expect(await switchSession(auth as never, { id: 'bob', refreshToken: 't' })).toMatchObject({
    kind: 'offline',
  })
  expect(auth.refreshSession).not.toHaveBeenCalled()
})
