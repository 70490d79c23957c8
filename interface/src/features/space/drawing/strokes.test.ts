/*
 * Checks the path text, the eraser's reach and the filter for colours.
 */
import { expect, it } from 'vitest'
import { type DrawingStroke, erase, strokeColor, strokePath } from './strokes'

it.each([
  [[], ''],
  [[5, 6], 'M5 6L5.1 6'],
  [[0, 0, 4, 4], 'M0 0L4 4'],
  [[0, 0, 10, 10, 20, 0], 'M0 0Q10 10 15 5L20 0'],
])('the path through %j', (points, path) => expect(strokePath(points)).toBe(path))

const line = (y: number, w: number): DrawingStroke => ({ p: [0, y, 500, y, 1000, y], c: 'ink', w })

it('the eraser takes whole strokes, thick ones from farther, also when it is quick', () => {
  // Both lines are 35 away: the thin one is reached within 28 + 3, the thick one within 28 + 12.
  const [thin, thick, dot] = [line(35, 6), line(-35, 24), { ...line(0, 6), p: [900, 10] }]
  const at = { x: 300, y: 0 }
  expect(erase([thin, thick, dot], at, at)).toEqual([thin, dot])
  // One move of 1080 units must hit all ten lines on its way.
  const ten = Array.from({ length: 10 }, (_, n) => line(n * 100, 6))
  expect(erase(ten, { x: 40, y: -90 }, { x: 40, y: 990 })).toEqual([])
  // The same reference has to come back, since the canvas compares by it.
  const none = [dot]
  expect(erase(none, at, at)).toBe(none)
})

it('only colours get into the page', () => {
  expect(['#C98A1B', 'ink', 'url(#x)', '#fff" onload="'].map(strokeColor)).toEqual([
    '#C98A1B',
    ...Array(3).fill('currentColor'),
  ])
})
