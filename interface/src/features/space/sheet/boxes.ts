/*
 * Does the arithmetic of cell rectangles: selections become ordered boxes, boxes become names, and
 * the filled cells inside a box are gathered and summed up. A box must have its smaller column and
 * row in c1 and r1, since holds compares in that order only.
 */
import { addr, type CellPos, eachCell, type SheetPage } from './cells'
import type { CellValue } from './values'

/** Both corners belong to it. */
export type CellBox = { c1: number; r1: number; c2: number; r2: number }

/** Where it was begun, and where it ends now. */
export type SheetSelection = { anchor: CellPos; focus: CellPos }

/**
 * A range may be drawn in any direction: from D7 back to B2 it still gives c1 1, r1 1, c2 3, r2 6.
 */
export const boxOf = ({ anchor, focus }: SheetSelection): CellBox => ({
  c1: Math.min(anchor.col, focus.col),
  r1: Math.min(anchor.row, focus.row),
  c2: Math.max(anchor.col, focus.col),
  r2: Math.max(anchor.row, focus.row),
})

export const boxAt = ({ col, row }: CellPos, cols = 1, rows = 1): CellBox => ({
  c1: col,
  r1: row,
  c2: col + cols - 1,
  r2: row + rows - 1,
})

/**
 * The direction is not kept in a box, so the anchor is the top left corner here.
 */
export const selectionOf = ({ c1, r1, c2, r2 }: CellBox): SheetSelection => ({
  anchor: { col: c1, row: r1 },
  focus: { col: c2, row: r2 },
})

export const isSingle = ({ c1, r1, c2, r2 }: CellBox) => c1 === c2 && r1 === r2

export const holds = ({ c1, r1, c2, r2 }: CellBox, { col, row }: CellPos) =>
  col >= c1 && col <= c2 && row >= r1 && row <= r2

/** "B2:D7", or "B2" for a single cell. */
export const boxName = (box: CellBox) =>
  isSingle(box) ? addr(box.c1, box.r1) : `${addr(box.c1, box.r1)}:${addr(box.c2, box.r2)}`

type Filled = CellPos & { key: string; text: string }

/** Visits what is stored and not every place: a whole column is a large box. */
export function filledIn({ cells }: Pick<SheetPage, 'cells'>, box: CellBox): Filled[] {
  const found: Filled[] = []
  // Cells come in the order in which they are stored, not by position.
  eachCell(cells, (col, row, text) => {
    if (text && holds(box, { col, row })) found.push({ col, row, text, key: addr(col, row) })
  })
  return found
}

export type ValueAt = (col: number, row: number) => CellValue

type Stats = { count: number; numbers: number; sum: number; average: number | null }

/**
 * Texts count as filled but not as numbers: 2, "x" and 4 give count 3, numbers 2, sum 6 and
 * average 3. Without numbers the average is null, not a division by zero.
 */
export function stats(page: SheetPage, box: CellBox, valueAt: ValueAt): Stats {
  const filled = filledIn(page, box)
  const values = filled.map(({ col, row }) => valueAt(col, row))
  const numbers = values.filter(value => typeof value === 'number' && Number.isFinite(value)) as number[]
  const sum = numbers.reduce((total, number) => total + number, 0)
  return {
    count: filled.length,
    numbers: numbers.length,
    sum,
    average: numbers.length ? sum / numbers.length : null,
  }
}
