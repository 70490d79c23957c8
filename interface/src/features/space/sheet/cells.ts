export type SheetPage = {
  name: string
  /** What was typed, under the address that `addr` writes; a formula begins with "=". Empty cells have no key. */
  cells: Record<string, string>
  bold?: Record<string, true>
  /** Pixels by the column's index. */
  widths?: Record<number, number>
}

/** Both count from 0. */
export type CellPos = { col: number; row: number }

/** More than this is not read from one page of a file. */
export const MAX_CELLS = 200_000

/** The same in every language; positions count from 1. */
export const defaultName = (position: number): string => `Лист${position}`

/** What was stored, as far as it makes pages; it is changed in place. */
export function soundPages(stored: readonly SheetPage[]): readonly SheetPage[] {
  const pages = stored.filter(page => page && typeof page === 'object')
  for (const [index, page] of pages.entries()) {
    if (typeof page.name !== 'string') page.name = defaultName(index + 1)
    if (!page.cells || typeof page.cells !== 'object') page.cells = {}
    for (const key in page.cells) if (typeof page.cells[key] !== 'string') delete page.cells[key]
  }
  return pages
}

const A = 'A'.charCodeAt(0)
const ZERO = '0'.charCodeAt(0)

/** Letters count like digits without a zero: after Z comes AA. */
export function colName(col: number): string {
  const last = String.fromCharCode(A + (col % 26))
  return col < 26 ? last : colName(Math.floor(col / 26) - 1) + last
}

export function colIndex(letters: string): number {
  let count = 0
  for (const letter of letters.toUpperCase()) count = count * 26 + letter.charCodeAt(0) - A + 1
  return count - 1
}

export const addr = (col: number, row: number): string => colName(col) + (row + 1)

export function parseAddr(text: string): CellPos | null {
  const found = /^\$?([A-Za-z]{1,3})\$?(\d{1,7})$/.exec(text)
  return found && { col: colIndex(found[1]!), row: Number(found[2]) - 1 }
}

/** Visits the cells in the order in which they are stored. Tens of thousands are read at every edit. */
export function eachCell(
  cells: SheetPage['cells'],
  visit: (col: number, row: number, text: string) => void,
): void {
  for (const key of Object.keys(cells)) {
    let at = 0
    let col = 0
    let row = 0
    for (let letter = key.charCodeAt(0) - A; letter >= 0 && letter < 26; letter = key.charCodeAt(++at) - A)
      col = col * 26 + letter + 1
    for (let digit = key.charCodeAt(at) - ZERO; digit >= 0 && digit < 10; digit = key.charCodeAt(++at) - ZERO)
      row = row * 10 + digit
    if (at < key.length) continue
    if (col && row) visit(col - 1, row - 1, cells[key]!)
  }
}

export type Extent = { rows: number; cols: number }

const extents = new WeakMap<SheetPage['cells'], Extent>()

/** How many rows and columns, from the first on, hold all cells. Asked for at every edit: a page's cells never change. */
export function extent({ cells }: Pick<SheetPage, 'cells'>): Extent {
  const known = extents.get(cells)
  if (known) return known
  let rows = 0
  let cols = 0
  eachCell(cells, (col, row) => {
    cols = Math.max(cols, col + 1)
    rows = Math.max(rows, row + 1)
  })
  const found = { rows, cols }
  extents.set(cells, found)
  return found
}

/** The same page with one cell more or changed: what is known of it needs no second look. */
export function withCell(page: SheetPage, { col, row }: CellPos, text: string): SheetPage {
  const { rows, cols } = extent(page)
  const cells: SheetPage['cells'] = {}
  // With ten thousand cells a spread takes several times as long.
  for (const key in page.cells) cells[key] = page.cells[key]!
  cells[addr(col, row)] = text
  extents.set(cells, { rows: Math.max(rows, row + 1), cols: Math.max(cols, col + 1) })
  return { ...page, cells }
}
