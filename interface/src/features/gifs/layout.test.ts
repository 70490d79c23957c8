/*
 * Pins down the grid arithmetic with small shapes whose places can be worked out by hand, margins
 * of 2 included.
 */
import { expect, test } from 'vitest'
import { columnsIn, layColumns, layRows } from './layout'

const wide = { width: 3, height: 2 }
const square = { width: 1, height: 1 }

test('wider grids have more columns', () => {
  // The limits themselves, 420 and 640, still belong to the smaller count.
  expect([420, 421, 640, 641].map(columnsIn)).toEqual([2, 3, 3, 4])
})

test('in columns each GIF goes to the lowest, the first of equal ones', () => {
  // Each column is 104 wide. The square fills 104 of the first, the wide one about 70.7 of the
  // second, so the third goes there too, at 72.7.
  const { boxes, height } = layColumns([square, wide, wide, square], 208, 2)
  expect(boxes.map(({ left, top }) => [left, Math.round(top)])).toEqual([
    [2, 2],
    [106, 2],
    [106, 73],
    [2, 106],
  ])
  expect(boxes[0]).toMatchObject({ width: 100, height: 100 })
  expect(height).toBe(208)
})

test('a row is as high as its GIFs need to fill the width, and the last one keeps its height', () => {
  // Three GIFs at 96 would need 4 × 96 + 12 = 396, over 372, so that row shrinks to (372 − 12) / 4
  // = 90.
  const { boxes, height } = layRows([wide, wide, square, square], 372)
  expect(boxes.map(box => [box.left, box.top, box.width, box.height])).toEqual([
    [2, 2, 135, 90],
    [141, 2, 135, 90],
    [280, 2, 90, 90],
    [2, 96, 96, 96],
  ])
  expect(height).toBe(194)
})
