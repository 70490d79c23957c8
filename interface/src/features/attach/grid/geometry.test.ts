/*
 * Checks the grid's arithmetic on plain numbers, without a page.
 */
import { expect, it } from 'vitest'
import { moveItem, scrollStep, slotAt, uniqueKeys } from './geometry'

/**
 * A step is 80 + 12 = 92, and the gap is split in half: x = 101 gives (101 - 16 + 6) / 92, slot 0,
 * while 103 gives 93 / 92, slot 1.
 */
const grid = { columns: 4, tile: 80, gap: 12, padX: 16, padY: 8 }

it.each([
  ['past the last tile of a short row', 150, 110, 5, 4],
  ['in the gap, nearer to the left tile', 101, 20, 5, 0],
  ['in the gap, nearer to the right tile', 103, 20, 5, 1],
  ['left of and above the grid', -50, -50, 5, 0],
  ['far below it', 20, 900, 5, 4],
  ['of none', 20, 20, 0, 0],
])('finds the slot of a point %s', (_, x, y, count, slot) => expect(slotAt(x, y, count, grid)).toBe(slot))

it('moves an item there and back, and nowhere outside the list', () => {
  const list = ['a', 'b', 'c', 'd']
  expect(moveItem(list, 0, 2)).toEqual(['b', 'c', 'a', 'd'])
  expect(moveItem(moveItem(list, 0, 2), 2, 0)).toEqual(list)
  expect([moveItem(list, 1, 4), moveItem(list, -1, 1)]).toEqual([list, list])
})

it('names each of several equal pictures', () =>
  expect(uniqueKeys(['a', 'b', 'a', 'a'])).toEqual(['a', 'b', 'a#1', 'a#2']))

it('scrolls faster the nearer a tile is to the edge', () =>
  expect([100, 55, 0, 190].map(centre => scrollStep(centre, 200))).toEqual([0, -1, -8, 7]))
