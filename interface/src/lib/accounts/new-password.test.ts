/*
 * Runs each row's fields through both checks at once, the full verdict and the part shown while
 * typing, then tests how a typed code is read.
 */
import { expect, test } from 'vitest'
import { checkNewPassword, readingsOf, visibleProblem } from './new-password'

test.each([
  ['', 'abcdefgh', 'abcdefgh', 'current_empty', null],
  ['old code', 'short', '', 'too_short', null],
  ['old code', 'short', 's', 'too_short', 'too_short'],
  ['old code', 'x'.repeat(129), '', 'too_long', 'too_long'],
  ['old code', '        ', '', 'edge_spaces', 'edge_spaces'],
  ['old code', 'abcdefgh\u200B', '', 'edge_spaces', 'edge_spaces'],
  ['old code', 'old code', 'other', 'same', 'same'],
  ['old code', 'new codes', 'new c', 'mismatch', null],
  ['old code', 'new codes', 'new codex', 'mismatch', 'mismatch'],
  ['old code', 'new codes', 'new codes', null, null],
])('of %j, %j and %j', (current, next, repeat, problem, seen) => {
  const fields = { current, next, repeat }
  expect([checkNewPassword(fields), visibleProblem(fields)]).toEqual([problem, seen])
})

test('a code is read as it was meant', () => {
  // Holds a zero-width space, a no-break space, a long dash and a minus sign.
  const typed = 'my\u200B\u00A0code\u2014or\u2212so'
  expect(readingsOf(` ${typed}\u200B `)).toEqual([` ${typed}\u200B `, typed, 'my code-or-so'])
  // Without its leading blank the second code has 7 characters, fewer than PASSWORD_MIN, so only
  // the typed form stays.
  expect([readingsOf('my code'), readingsOf(' my code')]).toEqual([['my code'], [' my code']])
})
