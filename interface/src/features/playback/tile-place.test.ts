/*
 * Checks that a dropped tile goes to the nearer side and stays within the window's limits.
 */
import { expect, test } from 'vitest'
import { inside, restAt } from './tile-place'

const room = { width: 1000, height: 800, bottom: 12 }

// The tile is 124 wide: 437 + 62 is 499, left of 500. The lowest y is 800 - 124 - 12 - 96 = 568.
test.each([
  ['let go left of the middle', { x: 437, y: 300 }, room, { x: 12, y: 300 }],
  ['let go in the very middle', { x: 438, y: 300 }, room, { x: 864, y: 300 }],
  ['let go under the composer', { x: 900, y: 790 }, room, { x: 864, y: 568 }],
  [
    'in a window that has shrunk since',
    { x: 900, y: 500 },
    { width: 420, height: 400, bottom: 12 },
    { x: 284, y: 168 },
  ],
  [
    'in a window with no room at all',
    { x: 0, y: 500 },
    { width: 420, height: 200, bottom: 12 },
    { x: 12, y: 64 },
  ],
])('a tile %s', (_, drop, now, place) => expect(inside(restAt(drop, room), now)).toEqual(place))
