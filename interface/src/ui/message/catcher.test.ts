/*
 * Checks the panes that `catcherPanes` lays around a hole and what `tapZone` makes of a press on
 * them. The bubble overlaps the lower end of the hole, so that both trimming and the order of
 * panes matter.
 */
import { expect, it } from 'vitest'
import { catcherPanes, tapZone } from './catcher'

const frame = { x: 0, y: 0, width: 400, height: 800 }
const hole = { x: 50, y: 300, width: 200, height: 46 }
const bubble = { x: 50, y: 340, width: 250, height: 60 }

// With its pad of 6 the hole spans 44 to 256 across and 294 to 352 down. The panes reach twice the
// frame's longer side, 1600, beyond it.
it('cuts a hole, grown by its pad, into panes that reach far beyond the frame', () => {
  expect(catcherPanes(hole, null, frame)).toEqual([
    { kind: 'close', x: -1600, y: -1600, width: 3600, height: 1894 },
    { kind: 'close', x: -1600, y: 352, width: 3600, height: 2048 },
    { kind: 'close', x: -1600, y: 294, width: 1644, height: 58 },
    { kind: 'close', x: 256, y: 294, width: 1744, height: 58 },
  ])
})

it('trims what is kept where it meets the hole, and drops it inside of that', () => {
  // The kept pane comes after the four closing ones, none of which is empty here.
  const kept = (keep: typeof hole) => catcherPanes(hole, keep, frame)[4]
  expect(kept(bubble)).toEqual({ kind: 'keep', ...bubble, y: 352, height: 48 })
  expect(kept({ ...bubble, y: 250 })).toEqual({ kind: 'keep', ...bubble, y: 250, height: 44 })
  expect(kept({ ...hole, y: 310, height: 10 })).toBeUndefined()
})

// The offset is taken from the press: 420 with the panes moved by 100 is looked up at 320, inside
// the hole.
it.each([
  ['the hole', 60, 320, 0, 'pass'],
  ['its pad', 45, 295, 0, 'pass'],
  ['the bubble', 60, 380, 0, 'keep'],
  ['elsewhere', 60, 500, 0, 'close'],
  ['the hole that has moved down', 60, 420, 100, 'pass'],
  ['where it was', 60, 320, 100, 'close'],
])('a press on %s', (_, x, y, offset, zone) =>
  expect(tapZone({ x, y }, catcherPanes(hole, bubble, frame), offset)).toBe(zone),
)
