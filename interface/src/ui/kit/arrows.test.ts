import { expect, test } from 'vitest'
import { arrowTarget } from './arrows'

const box = (left: number, top: number, width: number, height: number) => ({
  left,
  top,
  right: left + width,
  bottom: top + height,
})

/** A wide button over two lines of three, and a row with a control of its own in it. */
const boxes = [
  box(0, 0, 300, 40),
  ...[0, 100, 200].map(left => box(left, 50, 90, 90)),
  ...[0, 100, 200].map(left => box(left, 150, 90, 90)),
  box(0, 250, 300, 60),
  box(260, 265, 30, 30),
]

test.each([
  ['ArrowDown', 0, 2],
  ['ArrowDown', 1, 4],
  ['ArrowUp', 6, 3],
  ['ArrowDown', 6, 8],
  ['ArrowUp', 8, 6],
  ['ArrowRight', 7, 8],
  ['ArrowRight', 3, -1],
  ['ArrowDown', 7, -1],
  ['ArrowUp', 0, -1],
])('%s leads from %i to %i', (key, from, to) => {
  expect(arrowTarget(boxes, from, key)).toBe(to)
})

test('left is onwards where one reads from the right', () => {
  expect(arrowTarget(boxes, 1, 'ArrowRight', true)).toBe(-1)
  expect(arrowTarget(boxes, 2, 'ArrowRight', true)).toBe(1)
})
