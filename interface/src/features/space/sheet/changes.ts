import type { CellBox, ValueAt } from './boxes'
import { addr, type CellPos, eachCell, extent, type SheetPage, withCell } from './cells'
import { normalizeFormula, remapRefs, shiftFormula } from './rewrite'

// What can be done with a page; each gives a new one.

export type Axis = 'row' | 'col'

/** What a cell keeps of what was typed. */
const typedText = (text: string) => (text.startsWith('=') ? normalizeFormula(text.trim()) : text)

/** The same page when nothing changes. */
export function setCell(page: SheetPage, { col, row }: CellPos, typed: string): SheetPage {
  const key = addr(col, row)
  const text = typedText(typed)
  if (text === (page.cells[key] ?? '')) return page
  if (text) return withCell(page, { col, row }, text)
  const { [key]: _, ...cells } = page.cells
  return { ...page, cells }
}

/** Moves each cell, with its mark; `move` gives its place and text there, or null when it goes. */
function moveCells(
  page: SheetPage,
  move: (at: CellPos, text: string) => (CellPos & { text: string }) | null,
) {
  const cells: SheetPage['cells'] = {}
  const bold: SheetPage['bold'] = {}
  eachCell(page.cells, (col, row, text) => {
    const moved = move({ col, row }, text)
    if (!moved) return
    const key = addr(moved.col, moved.row)
    cells[key] = moved.text
    if (page.bold?.[addr(col, row)]) bold[key] = true
  })
  return { ...page, cells, bold }
}

/** Where a row or column stands after a change; null when it goes. */
function shifted(index: number, at: number, delta: number): number | null {
  if (index < at) return index
  return index < at - delta ? null : index + delta
}

function shiftWidths(widths: SheetPage['widths'], at: number, delta: number): SheetPage['widths'] {
  const moved = Object.entries(widths ?? {}).map(([col, width]) => [shifted(Number(col), at, delta), width])
  return Object.fromEntries(moved.filter(([col]) => col !== null))
}

/** Puts so many rows or columns in at that place, or with a `delta` below 0 takes so many out from there on. */
export function shift(page: SheetPage, axis: Axis, at: number, delta: number): SheetPage {
  const moved = moveCells(page, (place, text) => {
    const index = shifted(place[axis], at, delta)
    return index === null ? null : { ...place, [axis]: index, text: shiftFormula(text, axis, at, delta) }
  })
  return axis === 'row' ? moved : { ...moved, widths: shiftWidths(page.widths, at, delta) }
}

/** The first row is the head and stays. Empty cells come last, whichever way; references to the own row go along. */
export function sortRows(page: SheetPage, col: number, way: 1 | -1, valueAt: ValueAt, locale: string) {
  const { compare } = new Intl.Collator(locale)
  const rows = Array.from({ length: Math.max(0, extent(page).rows - 1) }, (_, index) => ({
    row: index + 1,
    value: valueAt(col, index + 1),
  }))
  const text = (value: unknown) => (typeof value === 'boolean' ? String(value).toUpperCase() : String(value))
  rows.sort(({ value: a }, { value: b }) => {
    if (a === '' || b === '') return Number(a === '') - Number(b === '')
    return way * (typeof a === 'number' && typeof b === 'number' ? a - b : compare(text(a), text(b)))
  })
  const places = new Map(rows.map(({ row }, index) => [row, index + 1]))
  return moveCells(page, ({ col, row }, text) => {
    const next = places.get(row) ?? row
    if (next === row) return { col, row, text }
    const follow = (c: number, r: number) => ({ col: c, row: r === row ? next : r })
    return { col, row: next, text: remapRefs(text, follow) }
  })
}

/** Of a whole row or column only what is used, and at least its first cell. */
export function setBold(page: SheetPage, { c1, r1, c2, r2 }: CellBox, on: boolean): SheetPage {
  const used = extent(page)
  const bold = { ...page.bold }
  for (let row = r1; row <= Math.min(r2, Math.max(used.rows - 1, r1)); row++)
    for (let col = c1; col <= Math.min(c2, Math.max(used.cols - 1, c1)); col++)
      if (on) bold[addr(col, row)] = true
      else delete bold[addr(col, row)]
  return { ...page, bold }
}

export const setWidth = (page: SheetPage, col: number, width: number): SheetPage => ({
  ...page,
  widths: { ...page.widths, [col]: width },
})

/** The sum of the numbers above, or else to the left; null without any. */
export function autosum({ col, row }: CellPos, valueAt: ValueAt): string | null {
  const isNumber = (c: number, r: number) => c >= 0 && r >= 0 && typeof valueAt(c, r) === 'number'
  let top = row
  while (isNumber(col, top - 1)) top--
  if (top < row) return `=SUM(${addr(col, top)}:${addr(col, row - 1)})`
  let left = col
  while (isNumber(left - 1, row)) left--
  return left < col ? `=SUM(${addr(left, row)}:${addr(col - 1, row)})` : null
}
