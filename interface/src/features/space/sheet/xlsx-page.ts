/*
 * Turns the XML of one worksheet into a `SheetPage` in a single pass. `readXml` reports tags and
 * text in order; `cell` and `field` remember where the text belongs, and the end of a `c` element
 * stores what was gathered. A formula goes before the value the file holds beside it, and
 * `cellText` reads that value by its type and format. Shared formulas are handed to
 * `workbook.filled`, which the caller completes once the pages are read.
 */
import { addr, type CellPos, MAX_CELLS, parseAddr, type SheetPage } from './cells'
import { fromFileFormula } from './file-formula'
import type { FilledFormulas } from './filled-formulas'
import { formatNumber } from './values'
import { richText, type Styles } from './xlsx-parts'
import { attribute, readSigns, readXml } from './xml'

/** What the pages of one workbook share. */
export type Workbook = {
  strings: readonly string[]
  styles: Styles
  /** The serial number of the first of 1970. */
  epoch: number
  filled: FilledFormulas
}

type FileCell = CellPos & {
  type?: string
  /**
   * An index into the cell formats of `Styles`, or -1 for a cell that names none, which is in
   * neither set.
   */
  format: number
  value: string
  formula: string
  /** The number of a formula that was filled down or across. */
  shared?: string
}

/**
 * Bounds one `col` element: a width given for columns 1 to 16384 is stored for the first 201.
 */
const MOST_COLUMNS = 201
const LAST_COLUMN = 16_384
const PIXELS_PER_CHARACTER = 7
const DAY = 86_400_000

/** Null for a number that no calendar knows, such as a telephone number among dates. */
function dateText(serial: number, epoch: number): string | null {
  // With an epoch of 25569, serial 45356.75 is 19787.75 days after 1970 began: 05.03.2024 18:00.
  // Rounding to whole milliseconds takes away what the fraction of a day loses as a binary number.
  const date = new Date(Math.round((serial - epoch) * DAY))
  const year = date.getUTCFullYear()
  // Put as a negation so that the NaN of an invalid date is refused too.
  if (!(year > 0 && year < 10_000)) return null
  const two = (part: number) => String(part).padStart(2, '0')
  const day = `${two(date.getUTCDate())}.${two(date.getUTCMonth() + 1)}.${String(year).padStart(4, '0')}`
  return Number.isInteger(serial) ? day : `${day} ${two(date.getUTCHours())}:${two(date.getUTCMinutes())}`
}

function cellText({ type, format, value }: FileCell, { strings, styles, epoch }: Workbook): string {
  if (type === 'b') return value === '1' ? 'TRUE' : 'FALSE'
  // An empty value must not reach `Number`, which would make it 0 and fetch the first string.
  if (type === 's') return (value && strings[Number(value)]) || ''
  if (type === 'inlineStr') return value
  const number = Number(value)
  // Blank values leave here, as `Number('')` is 0 and an empty cell would show a zero. "12a" stays
  // as text.
  if (type === 'str' || type === 'e' || !value.trim() || !Number.isFinite(number)) return readSigns(value)
  return (styles.dates.has(format) && dateText(number, epoch)) || formatNumber(number)
}

export function readPage(xml: string, name: string, workbook: Workbook): SheetPage {
  const page: SheetPage = { name, cells: {} }
  const inline = richText()
  const filled = workbook.filled.onPage(page)
  let count = 0
  // Cells opened less cells closed. An end without a start makes it negative, which is refused as
  // well.
  let unclosed = 0
  let last: CellPos = { col: -1, row: -1 }
  let cell: FileCell | null = null
  let field: 'value' | 'formula' | null = null

  function readWidth(tag: string) {
    const [min, max, width] = ['min', 'max', 'width'].map(key => Number(attribute(tag, key)))
    if (!min || !max || !width) return
    // Between 40 and 400 pixels: a width of 10 gives 70, one of 100 gives 400.
    const pixels = Math.min(Math.max(Math.round(width * PIXELS_PER_CHARACTER), 40), 400)
    page.widths ??= {}
    for (let column = min; column <= Math.min(max, min + MOST_COLUMNS - 1, LAST_COLUMN); column++)
      page.widths[column - 1] = pixels
  }

  function startRow(tag: string) {
    const number = Number(attribute(tag, 'r'))
    // A row without a number follows the one before. Column -1 lets its first cell without an
    // address land in column 0.
    last = { col: -1, row: number > 0 ? number - 1 : last.row + 1 }
  }

  function startCell(tag: string) {
    const given = attribute(tag, 'r')
    // One without an address stands behind the one before it.
    const position = given ? parseAddr(given) : { col: last.col + 1, row: Math.max(last.row, 0) }
    // A cell whose address can't be read is dropped, and `last` stays, so the next one without an
    // address takes its place.
    cell = null
    if (!position) return
    last = position
    const format = Number(attribute(tag, 's') ?? -1)
    const address = addr(position.col, position.row)
    cell = { ...position, type: attribute(tag, 't'), format, value: '', formula: '' }
    count++
    if (workbook.styles.bold.has(format)) {
      page.bold ??= {}
      page.bold[address] = true
    }
  }

  readXml(xml, {
    open(name, tag) {
      inline.open(name)
      field = name === 'v' ? 'value' : name === 'f' ? 'formula' : null
      if (name === 'col') readWidth(tag)
      if (name === 'row') startRow(tag)
      if (name === 'f' && cell && attribute(tag, 't') === 'shared') cell.shared = attribute(tag, 'si')
      if (name !== 'c') return true
      // Checked before `unclosed` goes up, so the cell turned down here doesn't count as open.
      if (count === MAX_CELLS) return false
      unclosed++
      startCell(tag)
      return true
    },
    text(text) {
      if (cell && field) cell[field] += text
      else inline.add(text)
    },
    close(name) {
      inline.close(name)
      field = null
      if (name !== 'c') return
      unclosed--
      // Taken even when the cell is dropped; otherwise its text would run into the next one.
      const text = inline.take()
      if (!cell) return
      if (cell.type === 'inlineStr') cell.value = text
      const formula = cell.formula && fromFileFormula(cell.formula)
      const stored = formula || cellText(cell, workbook)
      if (stored) page.cells[addr(cell.col, cell.row)] = stored
      // Called without a formula too: the cells after the first one carry just the number they
      // share.
      if (cell.shared !== undefined) filled(cell.shared, cell, formula)
      cell = null
    },
  })
  // Cut off or made up: most of its cells would be missing without a word.
  if (unclosed) throw new Error('not-xlsx')
  return page
}
