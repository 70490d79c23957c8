/*
 * Checks `clampWindow` against a table of wanted pieces, film lengths and limits; rows without
 * limits get the defaults of 0.3 to 5 seconds.
 */
import { expect, test } from 'vitest'
import { clampWindow } from './trim'

const gif = { min: 0.5, max: 15 }

// Wanting 3 s from 9 in a film of 10 s gives a start at 7, the last one that leaves room.
test.each([
  [0, 5, 2, undefined, 0, 2],
  [4, 3, 10, { min: 0.5, max: 5 }, 4, 3],
  [9, 3, 10, undefined, 7, 3],
  [0, 0.1, 10, undefined, 0, 0.3],
  [3, 5, 0.2, undefined, 0, 0.2],
  [3, 9, 0, undefined, 3, 5],
  [-2, 20, 40, gif, 0, 15],
  [1 / 3, 2 / 3, 40, gif, 0.333, 0.667],
])(
  'of %s + %s s in a film of %s s stays a piece that exists',
  (start, length, total, limits, from, lasts) => {
    expect(clampWindow({ start, length }, total, limits)).toEqual({ start: from, length: lasts })
  },
)
