import { expect, it } from 'vitest'
import { nextStage } from './list-stages'

const written = (shown: string, wanted: string, firstVisible: number) => {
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
