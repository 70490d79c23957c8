/*
 * Checks the menu's geometry with plain numbers: the height of its rows, the room it has, the hint
 * that more rows follow, and its place beside the bubble.
 */
import { expect, it } from 'vitest'
import { fitMenu, menuRoom, moreBelow, placeMenu, type Surroundings } from './fit-menu'

it('makes its rows lower before it scrolls, and never leaves too few in view', () => {
  // Six rows of 50 and a padding of 16 make exactly 316, which still fits.
  expect(fitMenu({ main: 6, danger: 0, roomy: 316, full: 400 })).toMatchObject({ dense: false, height: 316 })
  expect(fitMenu({ main: 6, danger: 0, roomy: 300, full: 300 })).toMatchObject({
    dense: true,
    rowHeight: 44,
    height: 280,
    scrolls: false,
  })
  // Without any room the list keeps its 120, and six rows of 44 need 264.
  expect(fitMenu({ main: 6, danger: 1, roomy: 0, full: 0 })).toMatchObject({ listMax: 120, scrolls: true })
})

it('has the room between the header and the composer', () => {
  const window = { height: 800, top: 0, bottom: 0, roof: 140, gap: 12 }
  expect(menuRoom({ ...window, floorY: 740 })).toEqual({ low: 728, high: 12, full: 716, roomy: 588 })
  expect(menuRoom(window).low).toBe(788)
})

// The last 4 pixels are ignored: 195 + 300 is under 496, 197 + 300 isn't.
it.each([
  [500, 300, 195, true],
  [500, 300, 197, false],
  [304, 300, 0, false],
])('%d pixels in %d, scrolled by %d: more below: %s', (content, view, offset, more) =>
  expect(moreBelow(content, view, offset)).toBe(more),
)

const around: Surroundings = {
  window: { width: 420, height: 800 },
  top: 0,
  bottom: 0,
  floorY: 740,
  ceiling: 68,
}
const bubble = { x: 50, y: 600, width: 200, height: 40 }

// Over the composer: the menu would start at 648 but must by 528, hence 120. The highest one wants
// 540, but the bubble stops at the roof of 140, after 460.
it.each([
  ['not measured yet', 0, 600, { lift: 0, offset: 0 }],
  ['with room below', 200, 300, { lift: 0, offset: 0 }],
  ['over the composer', 200, 600, { lift: 120, offset: -120 }],
  ['higher than the room', 620, 600, { lift: 460, offset: -540 }],
])('a menu %s', (_, height, y, place) =>
  expect(placeMenu({ ...bubble, y }, false, height, around)).toMatchObject(place),
)

it('stands at the bubble’s own side, inside of a narrow window', () => {
  const narrow = { ...around, window: { width: 300, height: 800 } }
  const at = (x: number, width: number) => placeMenu({ ...bubble, x, width }, true, 200, narrow)
  // The wished left edge is -150, held at 12.
  expect(at(10, 100)).toMatchObject({ width: 260, left: 12 })
  expect(at(200, 95)).toMatchObject({ width: 260, left: 28 })
  expect(placeMenu(bubble, false, 200, narrow).left).toBe(28)
})
