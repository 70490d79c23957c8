/*
 * Checks how a list goes over to new rows in steps, and which of the rows in view it holds on to.
 * Rows are single letters, so a whole list reads as a word.
 */
import { expect, it } from 'vitest'
import { largestRest, nextStage } from './list-stages'

const written = (shown: string, wanted: string, firstVisible: number) => {
  // Each letter serves as its own key, and `firstVisible` is an index into `shown`. From `cdef` to
  // `abcdefg` with 1, the reader is at `d`: `a` and `b` come first, and `g` is left for a later
  // stage.
  const stage = nextStage([...shown], [...wanted], row => row, firstVisible)
  return stage && `${stage.shift ? 'above' : 'all'} ${stage.rows.join('')}`
}

it.each([
  ['a new row at the end', 'abcd', 'abcde', 1, 'all abcde'],
  ['an older page', 'cdef', 'abcdef', 1, 'above abcdef'],
  ['both at once, in two', 'cdef', 'abcdefg', 1, 'above abcdef'],
  ['rows gone above and below', 'abcdef', 'acde', 2, 'above acdef'],
  ['the first visible row gone', 'abcdef', 'abdefg', 2, 'above abdef'],
  ['all from the first visible row on gone', 'abcd', 'ab', 2, 'all ab'],
  ['a row that moves up past the reader', 'abcd', 'dabc', 1, 'above dabc'],
  ['nothing left', 'abcd', 'xyz', 1, null],
])('%s', (_, shown, wanted, firstVisible, expected) =>
  expect(written(shown, wanted, firstVisible)).toBe(expected),
)

// A tall row that ends at 300, and three lines below it.
const tops = new Map([
  ['b', 300],
  ['a', -500],
  ['c', 350],
  ['d', 400],
])
// With `xx` between them, `a` fills 50 to 300, which is 250, and `bcd` the rest: 700 up to 1000,
// but 200 up to 500, so there `a` wins. Null comes back while the remaining rows are still
// neighbours.
it.each([
  ['older rows come', 'xxabcd', 1000, null],
  ['one of them goes', 'abd', 1000, null],
  ['others come in between, and most of the view is below', 'axxbcd', 1000, 'bcd'],
  ['others come in between, and most of the view is above', 'axxbcd', 500, 'a'],
])('of the rows in view stay, when %s', (_, keys, to, expected) =>
  expect(largestRest(tops, [...keys], 50, to)?.join('') ?? null).toBe(expected),
)
