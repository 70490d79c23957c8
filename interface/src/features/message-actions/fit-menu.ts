import type { Rect } from '@/ui/kit/measure'

const ROW_HEIGHT = 50
const DENSE_ROW_HEIGHT = 44
const SEPARATOR_HEIGHT = 12
const MENU_PADDING = 16
const MIN_LIST = 120

const MENU_WIDTH = 260
/** Between the bubble and its menu. */
const GAP = 8
/** What is kept free at the window's edges and over the composer. */
const EDGE = 12
/** For the row of reactions over a lifted bubble: under the window's edge, and under the header. */
const ROOF = { window: 140, header: 68 }

type Rows = { main: number; danger: number }

/** How high the rows are, and from where on they scroll. `roomy`: the room that leaves the message in view. */
export function fitMenu({ main, danger, roomy, full }: Rows & { roomy: number; full: number }) {
  const heightOf = (row: number) => (main + danger) * row + (danger && SEPARATOR_HEIGHT) + MENU_PADDING
  const dense = heightOf(ROW_HEIGHT) > Math.max(0, roomy)
  const rowHeight = dense ? DENSE_ROW_HEIGHT : ROW_HEIGHT
  const below = danger && danger * rowHeight + SEPARATOR_HEIGHT
  const listMax = Math.max(MIN_LIST, full - MENU_PADDING - below)
  return { dense, rowHeight, listMax, height: heightOf(rowHeight), scrolls: main * rowHeight > listMax }
}

type Room = {
  /** Of the window, and what is taken at its ends. */
  height: number
  top: number
  bottom: number
  /** The composer's upper edge. */
  floorY?: number
  /** No bubble is lifted above it. */
  roof: number
  gap: number
}

export function menuRoom({ height, top, bottom, floorY = Number.POSITIVE_INFINITY, roof, gap }: Room) {
  const low = Math.min(height - bottom, floorY) - gap
  const high = top + gap
  return { low, high, full: Math.max(0, low - high), roomy: Math.max(0, low - Math.max(high, roof)) }
}

/** Whether rows are still hidden below; the last pixels don't count. */
export const moreBelow = (content: number, view: number, offset: number) =>
  view > 0 && content > view + 4 && offset + view < content - 4

export type Surroundings = {
  window: { width: number; height: number }
  top: number
  bottom: number
  floorY?: number
  /** The header's lower edge; 0 without one. */
  ceiling: number
}

const roofOf = ({ top, ceiling }: Surroundings) =>
  Math.max(top + ROOF.window, ceiling > 0 ? ceiling + ROOF.header : 0)

export const roomIn = ({ window, ...around }: Surroundings) =>
  menuRoom({ ...around, height: window.height, roof: roofOf({ window, ...around }), gap: EDGE })

/**
 * Where the menu of a bubble stands: under it, moved by `offset` from there. `lift`: by so much the bubble rises to make
 * room; a menu of height 0 hasn't been measured yet.
 */
export function placeMenu(bubble: Rect, mine: boolean, height: number, around: Surroundings) {
  const { window, top: safeTop } = around
  const top = bubble.y + bubble.height + GAP
  const lowest = roomIn(around).low - height
  const lift = height && Math.min(Math.max(0, bubble.y - roofOf(around)), Math.max(0, top - lowest))
  const offset = Math.max(safeTop + EDGE, Math.min(top - lift, lowest)) - top
  const width = Math.min(MENU_WIDTH, window.width - 32)
  const wished = mine ? bubble.x + bubble.width - width : bubble.x
  return { top, lift, offset, width, left: Math.max(EDGE, Math.min(wished, window.width - EDGE - width)) }
}
