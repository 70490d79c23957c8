/*
 * Checks the size of photo tiles and the wording of file sizes.
 */
import { expect, test } from 'vitest'
import { sizeText, tileOf } from './shown'

// At a width of 220, 4000 by 1000 would be 55 high and is raised to 120; 1000 by 4000 would be 880
// and is cut to 320.
test.each([
  [{ width: 4000, height: 1000 }, 120],
  [{ width: 1000, height: 4000 }, 320],
  [{ width: 4000, height: 3000 }, 165],
  [{ width: 0, height: 10 }, 220],
  [{}, 220],
])('a photo of %o is %i high', (size, height) => {
  expect(tileOf(size)).toEqual({ width: 220, height })
})

test('sizes are told in whole KB up to one MB', () => {
  expect([100, 1_048_576, 1_572_864].map(sizeText)).toEqual(['1 KB', '1024 KB', '1.5 MB'])
})
