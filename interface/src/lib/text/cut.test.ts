/*
 * Checks that `cutText` leaves out a character whole when a limit falls inside it.
 */
import { expect, it } from 'vitest'
import { cutText } from './cut'

/**
 * Eight UTF-16 units, three emoji and two joiners, so after `ab` it ends at 10.
 */
const family = '👨‍👩‍👧'

it.each([
  ['a family that doesn’t fit whole', `ab${family}`, 0, 6, 'ab'],
  ['one that just fits', `ab${family}`, 0, 10, `ab${family}`],
  ['a flag', 'a🇫🇷', 0, 3, 'a'],
  ['a letter of two units', 'a𝒳b', 0, 2, 'a'],
  ['half a letter at the start', 'a𝒳b', 2, 4, 'b'],
  ['a text that is short enough', 'abc', 1, undefined, 'bc'],
])('cuts no character in two: %s', (_, text, from, to, left) => {
  expect(cutText(text, from, to)).toBe(left)
})
