/*
 * Fixes the line between numbers, codes that merely look like numbers, and other text, then how
 * numbers are written for files and shown to people.
 */
import { expect, it } from 'vitest'
import { asNumber, display, formatNumber, isCode, shownText } from './values'

// One comma is taken for a decimal sign, so "1,234.5" turns into "1.234.5" and is none. Past the
// safe integers a text must keep its digits: the account number would lose its last ones, while
// 1e23 has just the digit 1.
it.each([
  ['1 234,5', 1234.5],
  ['1\u00A0234\u202F567', 1234567],
  [' 12 % ', 0.12],
  ['-.5', -0.5],
  ['+7', 7],
  ['5.', 5],
  ['1e3', 1000],
  ['1,234.5', null],
  ['1.000,5', null],
  ['1,2,3', null],
  ['12%%', null],
  ['abc', null],
  ['.', null],
  ['', null],
  ['0x10', null],
  ['12E345', null],
  ['9007199254740991', 9007199254740991],
  ['40817810099910004312', null],
  ['40817810099910004312,00', null],
  ['1e23', 1e23],
  [formatNumber(2 ** 70), 2 ** 70],
])('%j is the number %s', (text, number) => expect(asNumber(text)).toBe(number))

it.each([
  ...['+77015550102', '+996 555 123 456', '8 701 555 01 02', '007', ' 00 12', '12 34', '1234 567', '1.5 2'],
  ...['4111 1111 1111 1111', '4111111111111111'],
])('%j is a code and stands as it was typed', text => {
  expect(isCode(text)).toBe(true)
  // The value is passed along, so this fails if the number were shown in place of the stored text.
  expect(shownText(text, asNumber(text)!, 'en-GB')).toBe(text)
})

// "+12 345" has five digits where a plus needs six to make a code. "room 12 34" has the blanks of
// a code, but `asNumber` refuses it.
it.each([
  ...['1 234 567', '1 234,50', '- 1 234 %', '3.141 592', '0', '0,5', '+7', '+12 345', '1e3', '87015550102'],
  ...['room 12 34', '="8 701 555"&A1'],
])('%j is none', text => expect(isCode(text)).toBe(false))

it('reads no number from a million digits and a letter', () => {
  const start = performance.now()
  expect(asNumber(`${'1'.repeat(1_000_000)}x`)).toBeNull()
  // Read again and again from the start, it would take minutes; a busy machine takes seconds.
  expect(performance.now() - start).toBeLessThan(10_000)
})

// Below 1e10 twelve digits are kept, which turns 0.1 + 0.2 into 0.3; from there on fifteen, so
// 12345678901.23 keeps its cents.
it.each([
  [0.1 + 0.2, '0.3'],
  [1234567890123, '1234567890123'],
  [1 / 3, '0.333333333333'],
  [12345678901.23, '12345678901.23'],
  [-9876543210987.6, '-9876543210987.6'],
  [0.000001, '0.000001'],
  [1.5e-7, '1.5e-7'],
  [1e21, '1e+21'],
])('writes %d for files as %s', (number, text) => expect(formatNumber(number)).toBe(text))

it.each([
  [1234567.5, 'ru-RU', '1\u00A0234\u00A0567,5'],
  [1234567.5, 'en-GB', '1,234,567.5'],
  [0.1 + 0.2, undefined, '0,3'],
  [-1e-12, 'en-GB', '0'],
  [-0, 'ru-RU', '0'],
  [-1.5, 'en-GB', '-1.5'],
  [1.5, 'no such locale', '1.5'],
  [true, 'fr-FR', 'TRUE'],
  ['#REF!', 'fr-FR', '#REF!'],
])('shows %s in %s as %s', (value, locale, text) => expect(display(value, locale)).toBe(text))
