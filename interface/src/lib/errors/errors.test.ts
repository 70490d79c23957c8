/*
 * Checks how failures of many shapes become words for a person, and how they are told apart as
 * codes, lost connections or stopped work. The dictionary is state of the module that `errorText`
 * reads, so it is installed anew before each test, and one that empties it cannot spoil the next.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { errorCode, errorText, hasDbCode, isNetworkError, setDbErrors, wasCancelled } from './errors'

const texts = {
  taken: 'That name is taken',
  VE072: 'Two hundred are enough',
  network_failed: 'No connection',
  unknown_failed: 'Something went wrong',
  archive_locked: 'It has a password',
  banned_here: 'You are blocked',
  banned_until: 'Until {date}.',
  banned_reason: 'Reason: {reason}',
}

beforeEach(() => {
  setDbErrors(texts)
  // `errorText` warns of what it hides and of network failures, which would fill the output of the
  // tests.
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})

const row = 'duplicate key value violates unique constraint "people_pkey"'

// Each row holds a failure, the text expected and perhaps a fallback. "ERR42" is hidden as a code,
// while "E42" is shown, since a code without underscores needs two capitals before its digits. A
// fallback that looks like a code itself, "save_failed", gives way to the general words. An Error
// keeps its empty message even where a fallback is given.
test.each<[unknown, string, string?]>([
  ['taken', texts.taken],
  [new Error('taken'), texts.taken],
  [{ code: 'VE072', message: 'too much' }, texts.VE072],
  [{ code: 'archive_locked', message: 'архив зашифрован' }, texts.archive_locked],
  [{ code: 'constructor', message: 'Only own keys count' }, 'Only own keys count'],
  ['constructor', 'constructor'],
  ['__proto__', '__proto__'],
  [{ code: 'P0001', message: 'Nobody is here' }, 'Nobody is here'],
  [{ code: 'P0001', message: 'frozen' }, texts.unknown_failed],
  [{ code: 'PGRST202', message: 'Nobody is here' }, texts.unknown_failed],
  [{ code: 'PGRST202', message: 'Nobody is here' }, 'Could not save', 'Could not save'],
  [new SyntaxError('Unexpected end of input'), texts.unknown_failed],
  [{ message: ' <html><head>' }, texts.unknown_failed],
  [new TypeError('Failed to fetch'), texts.network_failed],
  [{ name: 'AuthRetryableFetchError', message: '{}' }, texts.network_failed],
  [{ message: row }, texts.unknown_failed],
  [{ message: row }, 'Could not save', 'Could not save'],
  [{ message: row }, texts.unknown_failed, 'save_failed'],
  ['some_new_code', texts.unknown_failed],
  ['E42', 'E42'],
  ['anna42', 'anna42'],
  ['ERR42', texts.unknown_failed],
  ['Request failed with status code 502', texts.unknown_failed],
  [{ message: ' ', details: 3, hint: 'Try a shorter name' }, 'Try a shorter name'],
  [{}, 'Could not save', 'Could not save'],
  [undefined, ''],
  [null, 'Could not save', 'Could not save'],
  [new Error(''), '', 'Could not save'],
])('%j reads "%s"', (error, text, fallback) => {
  expect(errorText(error, fallback)).toBe(text)
})

test('Who is blocked learns until when and why', () => {
  const banned = (details: string) => errorText({ message: 'banned_here', details }).split('\n')
  // `$&` and `{date}` must come out as typed: the reason is put in by a function, which `replace`
  // doesn't search for patterns, and after the date has its own line.
  const lines = banned(JSON.stringify({ until: '2026-03-19T12:00:00Z', reason: 'spam, $& {date}' }))
  expect(lines).toEqual([
    texts.banned_here,
    expect.stringMatching(/^Until .*19.*\.$/),
    'Reason: spam, $& {date}',
  ])
  // An unreadable date and a reason that is no string each lose their line, but the first line
  // stays.
  expect(banned('{"until": "never", "reason": 3}')).toEqual([texts.banned_here])
  expect(banned('{broken')).toEqual([texts.banned_here])
})

test('Without a dictionary a message stays readable', () => {
  setDbErrors({})
  expect(errorText('Failed to fetch')).toBe('Failed to fetch')
  // Without words for the ban the message counts as a mere code, so the fallback is shown.
  expect(errorText('banned_here', 'Blocked')).toBe('Blocked')
})

test('A code is found as code and as message', () => {
  expect([errorCode({ code: 'VE030' }), errorCode({ code: 7 }), errorCode(null)]).toEqual([
    'VE030',
    undefined,
    undefined,
  ])
  expect(
    [{ code: 'VE030' }, new Error('VE030'), 'VE030', null].map(error => hasDbCode(error, 'VE030')),
  ).toEqual([true, true, true, false])
})

test('The network is known by its words, in any case and in Russian', () => {
  const errors = [
    'NetworkError when attempting',
    'Connection was lost',
    'Превышен лимит времени',
    'Unable to preload CSS for https://velmo.example/assets/a.css',
  ]
  expect([...errors, 'Bad name'].map(isNetworkError)).toEqual([true, true, true, true, false])
})

// The code 57014 outweighs even the name AbortError. "cancellation" doesn't count, because the
// pattern wants whole words.
test.each([
  [{ name: 'AbortError' }, true],
  [{ name: 'AbortError', code: '57014', message: 'canceled' }, false],
  ['canceling statement due to user request, canceled', false],
  [new Error('The request was Aborted'), true],
  ['Upload cancelled', true],
  ['See the cancellation rules', false],
  [null, false],
])('%j was stopped by somebody: %s', (error, cancelled) => {
  expect(wasCancelled(error)).toBe(cancelled)
})
