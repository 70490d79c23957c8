/*
 * Checks the geometry of the crop frame with plain numbers, without a page. One photo area and one
 * frame inside it serve most cases. Dragging is tried with many combinations of grip, way and
 * proportions, the other functions with a few worked examples.
 */
import { expect, it } from 'vitest'
import {
  type CropGrip,
  cropOf,
  draggedFrame,
  firstFrame,
  gripAt,
  orientedRatio,
  type Ratio,
} from './crop-frame'

const bounds = { x: 24, y: 24, w: 300, h: 400 }
const frame = { x: 74, y: 74, w: 200, h: 200 }

it('begins as large as fits, upright on an upright photo', () => {
  const ratio = orientedRatio('4:3', bounds)
  expect(ratio).toBe(3 / 4)
  expect(firstFrame(bounds, ratio)).toEqual(bounds)
  // The width is the limit here: a square of 300 leaves 100 of the height, half of it above, so y
  // is 24 + 50 = 74.
  expect(firstFrame(bounds, 1)).toEqual({ x: 24, y: 74, w: 300, h: 300 })
})

it('never leaves the photo nor gets too small, and keeps its proportions', () => {
  const grips: CropGrip[] = ['tl', 'tr', 'bl', 'br', 'l', 'r', 't', 'b', 'move']
  const ways = [-900, -120, 0, 33, 900]
  for (const ratio of [null, 1, 3 / 4] as Ratio[])
    for (const grip of ratio ? grips.filter(grip => grip.length !== 1) : grips)
      for (const x of ways)
        for (const y of ways) {
          // The frame must already have its proportions before the drag: for 3 / 4 it becomes 200
          // by about 267, which still fits into the bounds.
          const from = ratio ? { ...frame, h: frame.w / ratio } : frame
          const next = draggedFrame(grip, from, { x, y }, bounds, ratio)
          const note = `${grip} ${ratio} ${x} ${y}`
          // The small allowance is for rounding in floating point, here and below.
          expect(next.x, note).toBeGreaterThanOrEqual(bounds.x - 1e-6)
          expect(next.y, note).toBeGreaterThanOrEqual(bounds.y - 1e-6)
          expect(next.x + next.w, note).toBeLessThanOrEqual(bounds.x + bounds.w + 1e-6)
          expect(next.y + next.h, note).toBeLessThanOrEqual(bounds.y + bounds.h + 1e-6)
          expect(Math.min(next.w, next.h), note).toBeGreaterThanOrEqual(64 - 1e-6)
          if (ratio) expect(next.w / next.h, note).toBeCloseTo(ratio)
        }
})

// With fixed proportions the sides can't be held. So 14 beside the left side grips 'l' when free
// but nothing at 1, and 6 inside it moves the frame.
it.each([
  [{ x: 80, y: 70 }, null, 'tl'],
  [{ x: 60, y: 170 }, null, 'l'],
  [{ x: 80, y: 170 }, 1, 'move'],
  [{ x: 60, y: 170 }, 1, null],
  [{ x: 174, y: 290 }, null, 'b'],
] as const)('a finger at %o with the ratio %s holds %s', (at, ratio, grip) =>
  expect(gripAt(at, frame, ratio)).toBe(grip),
)

it('cuts at whole pixels and never nothing', () => {
  // 0.5 of 3001 is 1500.5 and rounds to 1501 for both start and width; the width is then cut to
  // the 1500 pixels that remain.
  expect(cropOf({ x: 0.5, y: 0, w: 0.5, h: 1 }, { width: 3001, height: 4000 })).toEqual({
    x: 1501,
    y: 0,
    w: 1500,
    h: 4000,
  })
  // A start at the far edge is drawn back to pixel 9, and the empty size raised to 1.
  expect(cropOf({ x: 1, y: 1, w: 0, h: 0 }, { width: 10, height: 10 })).toEqual({ x: 9, y: 9, w: 1, h: 1 })
})
