import { expect, it } from 'vitest'
import { rowsInView } from './rows-in-view'

const START = 50

/** Rows of these heights under a head of 50 px. */
function listOf(heights: number[]) {
  const getItemOffset = (row: number) => heights.slice(0, row).reduce((sum, height) => sum + height, 0)
  return {
    getItemOffset,
    getItemSize: (row: number) => heights[row]!,
    findItemIndex: (at: number) =>
      Math.max(
        0,
        heights.findLastIndex((_, row) => START + getItemOffset(row) <= at),
      ),
  }
}

// In the two tall-row cases the view is 200 px high, so a fifth is 40: the first row ends at 2050
// and shows 40 px from 2010, but 39 from 2011.
it.each([
  ['small rows that are whole', [60, 60, 60, 60], 50, 250, [0, 1, 2]],
  ['a tall row that fills a fifth, though most of it is out of view', [2000, 100], 2010, 2210, [0, 1]],
  ['no row of which less than a fifth of the view is left', [2000, 100, 300], 2011, 2211, [1, 2]],
  ['nothing while the head alone is in view', [100], 0, 50, []],
])('finds %s', (_, heights, from, to, rows) =>
  expect(rowsInView(listOf(heights), heights.length, START, from, to)).toEqual(rows),
)
