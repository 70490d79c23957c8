import type { CellBox } from '../sheet/boxes'
import { type CellPos, type Extent, extent, type SheetPage } from '../sheet/cells'

export const ROW = 32
const COLUMN = 96
export const HEAD_ROW = 26
export const HEAD_COLUMN = 44
export const MOST_ROWS = 5000

const FREE_ROWS = 30
const FREE_COLS = 4
const FEWEST_ROWS = 60
const FEWEST_COLS = 10

/** How much of a page can be reached: some way beyond what is used, and as much as fills the window. */
export function sizeOf(page: SheetPage, cell: CellPos, width: number): Extent {
  const used = extent(page)
  const cols = Math.max(used.cols + FREE_COLS, FEWEST_COLS, cell.col + 2)
  const free = width - leftsOf(page, cols).at(-1)!
  return {
    rows: Math.min(Math.max(used.rows + FREE_ROWS, FEWEST_ROWS, cell.row + FREE_ROWS), MOST_ROWS),
    cols: free > 0 ? cols + Math.ceil(free / COLUMN) + 1 : cols,
  }
}

export const widthOf = ({ widths }: SheetPage, col: number) => widths?.[col] ?? COLUMN

/** Where each column begins, and at last where the last one ends. */
export function leftsOf(page: SheetPage, cols: number): number[] {
  const lefts = [0]
  for (let col = 0; col < cols; col++) lefts.push(lefts[col]! + widthOf(page, col))
  return lefts
}

/** The column at that place, or the last one beyond them all. */
export function colAt(lefts: readonly number[], x: number): number {
  let [low, high] = [0, lefts.length - 2]
  while (low < high) {
    const middle = (low + high + 1) >> 1
    if (lefts[middle]! <= x) low = middle
    else high = middle - 1
  }
  return low
}

export type Rect = { left: number; top: number; width: number; height: number }

/** A box in the grid; one that reaches beyond it ends there. */
export function rectOf({ c1, r1, c2, r2 }: CellBox, lefts: readonly number[]): Rect {
  const last = lefts.at(-1)!
  const left = lefts[c1] ?? last
  return { left, top: r1 * ROW, width: (lefts[c2 + 1] ?? last) - left, height: (r2 - r1 + 1) * ROW }
}

const MENU = 40
const MENU_ABOVE = 46
const GAP = 6
const EDGE = 4

/** Where the menu of a range stands: above it, below it or, where neither is in view, just inside. */
export function menuPlace(frame: Rect, view: Rect, width: number): { left: number; top: number } {
  const above = frame.top - MENU_ABOVE
  const below = frame.top + frame.height + GAP
  const inside = Math.max(frame.top, view.top) + GAP
  const fitsBelow = below + MENU <= view.top + view.height
  const right = view.left + view.width - EDGE - width
  return {
    left: Math.max(Math.min(frame.left, right), view.left + EDGE),
    top: above >= view.top ? above : fitsBelow ? below : inside,
  }
}
