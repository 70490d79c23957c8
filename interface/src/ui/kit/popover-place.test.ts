/*
 * Checks where a menu lands beside its anchor and how its height is shared out; each placement
 * case overrides some defaults and compares only the fields it lists.
 */
import { expect, it } from 'vitest'
import { placePopover, popoverHeight, popoverListMax } from './popover-place'

const frame = { width: 400, height: 800 }
const insets = { top: 0, right: 0, bottom: 0, left: 0 }
const button = { x: 340, y: 8, width: 44, height: 44 }
const place = (part: Partial<Parameters<typeof placePopover>[0]>) =>
  placePopover({ anchor: button, frame, insets, content: 240, ...part })

// With the anchor at y 378 both sides offer 364 px, and a tie stays below.
it.each([
  [
    'below a button at the right',
    {},
    { left: 120, top: 58, width: 264, maxHeight: 734, origin: 'right top' },
  ],
  [
    'on the right side of an anchor in the middle',
    { anchor: { x: 190, y: 100, width: 20, height: 20 } },
    { left: 8, origin: 'right top' },
  ],
  [
    'above where there is more room',
    { anchor: { ...button, x: 10, y: 700 } },
    { left: 10, bottom: 106, maxHeight: 686, origin: 'left bottom' },
  ],
  [
    'below where there is as much room above, and scrolls',
    { anchor: { ...button, y: 378 }, content: 900 },
    { top: 428, maxHeight: 364 },
  ],
  ['in a window of its own width', { frame: { width: 270, height: 800 } }, { left: 8, width: 254 }],
])('stands %s', (_, part, expected) => expect(place(part)).toMatchObject(expected))

it('has room for its groups', () => {
  expect([popoverHeight(3, 0), popoverHeight(3, 2)]).toEqual([144, 240])
  // Of 200 px, 12 go to padding and 96 to two fixed rows and their gap, leaving 92; 150 would
  // leave 42, so the minimum of 88 holds.
  expect([popoverListMax(200, 3, 2), popoverListMax(150, 3, 2)]).toEqual([92, 88])
})
