import { addr, MAX_CELLS, parseAddr, type SheetPage } from './cells'
import { fromFileFormula } from './file-formula'
import { formatNumber } from './values'
import { richText, type Styles } from './xlsx-parts'
import { attribute, readSigns, readXml } from './xml'

/** What the pages of one workbook share. */
export type Workbook = {
  strings: readonly string[]
  styles: Styles
  /** The serial number of the first of 1970. */
  epoch: number
}

type FileCell = { address: string; type?: string; format: number; value: string; formula: string }

const MOST_COLUMNS = 201
const LAST_COLUMN = 16_384
const PIXELS_PER_CHARACTER = 7
const DAY = 86_400_000

/** Null for a number that no calendar knows, such as a telephone number among dates. */
function dateText(serial: number, epoch: number): string | null {
  const date = new Date(Math.round((serial - epoch) * DAY))
  const year = date.getUTCFullYear()
  if (!(year > 0 && year < 10_000)) return null
  const two = (part: number) => String(part).padStart(2, '0')
  const day = `${two(date.getUTCDate())}.${two(date.getUTCMonth() + 1)}.${String(year).padStart(4, '0')}`
  return Number.isInteger(serial) ? day : `${day} ${two(date.getUTCHours())}:${two(date.getUTCMinutes())}`
}

function cellText({ type, format, value, formula }: FileCell, { strings, styles, epoch }: Workbook): string {
  if (formula) return fromFileFormula(formula)
  if (type === 'b') return value === '1' ? 'TRUE' : 'FALSE'
  if (type === 's') return (value && strings[Number(value)]) || ''
  if (type === 'inlineStr') return value
  const number = Number(value)
  if (type === 'str' || type === 'e' || !value.trim() || !Number.isFinite(number)) return readSigns(value)
  return (styles.dates.has(format) && dateText(number, epoch)) || formatNumber(number)
}

export function readPage(xml: string, name: string, workbook: Workbook): SheetPage {
  const page: SheetPage = { name, cells: {} }
  const inline = richText()
  let count = 0
  let cell: FileCell | null = null
  let field: 'value' | 'formula' | null = null

  function readWidth(tag: string) {
    const [min, max, width] = ['min', 'max', 'width'].map(key => Number(attribute(tag, key)))
    if (!min || !max || !width) return
    const pixels = Math.min(Math.max(Math.round(width * PIXELS_PER_CHARACTER), 40), 400)
    page.widths ??= {}
    for (let column = min; column <= Math.min(max, min + MOST_COLUMNS - 1, LAST_COLUMN); column++)
      page.widths[column - 1] = pixels
  }

  function startCell(tag: string): boolean {
    const position = parseAddr(attribute(tag, 'r') ?? '')
    cell = null
    if (!position) return true
    const format = Number(attribute(tag, 's') ?? -1)
    const address = addr(position.col, position.row)
    cell = { address, type: attribute(tag, 't'), format, value: '', formula: '' }
    if (++count > MAX_CELLS) return false
    if (workbook.styles.bold.has(format)) {
      page.bold ??= {}
      page.bold[address] = true
    }
    return true
  }

  readXml(xml, {
    open(name, tag) {
      inline.open(name)
      field = name === 'v' ? 'value' : name === 'f' ? 'formula' : null
      if (name === 'col') readWidth(tag)
      return name !== 'c' || startCell(tag)
    },
    text(text) {
      if (cell && field) cell[field] += text
      else inline.add(text)
    },
    close(name) {
      inline.close(name)
      field = null
      if (name !== 'c') return
      const text = inline.take()
      if (!cell) return
      if (cell.type === 'inlineStr') cell.value = text
      const stored = cellText(cell, workbook)
      if (stored) page.cells[cell.address] = stored
      cell = null
    },
  })
  return page
}
