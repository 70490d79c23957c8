import { addr, defaultName, eachCell, MAX_CELLS, type SheetPage } from './cells'
import { evaluator } from './evaluator'
import { closingQuote, textInQuotes } from './quotes'
import { type CellValue, formatNumber } from './values'

const BYTE_ORDER_MARK = '\uFEFF'
/** Past this many fields rows end with their last filled one. */
const MOST_FIELDS = 5_000_000

/** The sign that cuts the first line into most pieces. */
function separatorOf(text: string): string {
  const line = text.slice(0, text.indexOf('\n') > 0 ? text.indexOf('\n') : undefined)
  const pieces = (sign: string) => line.split(sign).length
  const best = [';', ',', '\t'].reduce((best, sign) => (pieces(sign) > pieces(best) ? sign : best))
  return line.includes(best) ? best : ','
}

export function readCsv(source: string, name = defaultName(1)): SheetPage {
  const text = source.startsWith(BYTE_ORDER_MARK) ? source.slice(1) : source
  const separator = separatorOf(text)
  const plain = new RegExp(`[^${separator}\\r\\n]*`, 'y')
  const cells: SheetPage['cells'] = {}
  let [at, col, row, count] = [0, 0, 0, 0]

  /** The inside of quotes that open at `at`. */
  function quoted(): string {
    const start = at
    const end = closingQuote(text, start)
    at = end < 0 ? text.length : end + 1
    return textInQuotes(text, start, end)
  }

  while (at < text.length && count < MAX_CELLS) {
    let field = text[at] === '"' ? quoted() : ''
    plain.lastIndex = at
    const rest = plain.exec(text)![0]
    field += rest
    at += rest.length
    if (field) {
      cells[addr(col, row)] = field
      count++
    }
    if (text[at] === separator) col++
    else {
      col = 0
      row++
      if (text[at] === '\r' && text[at + 1] === '\n') at++
    }
    at++
  }
  return { name, cells }
}

function shown(value: CellValue): string {
  if (typeof value === 'number') return formatNumber(value).replace('.', ',')
  return String(value)
}

const field = (text: string) => (/[;"\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text)

export function writeCsv(pages: readonly SheetPage[], index: number): string {
  const compute = evaluator(pages)
  const lines: { col: number; text: string }[][] = []
  let lastColumn = 0
  eachCell(pages[index]?.cells ?? {}, (col, row, text) => {
    if (!text) return
    lastColumn = Math.max(lastColumn, col)
    lines[row] ??= []
    lines[row].push({ col, text: field(text.startsWith('=') ? shown(compute(index, col, row)) : text) })
  })
  const full = lines.length * (lastColumn + 1) <= MOST_FIELDS
  const csv = Array.from(lines, line => {
    let at = 0
    let joined = ''
    for (const { col, text } of line?.sort((a, b) => a.col - b.col) ?? []) {
      joined += ';'.repeat(col - at) + text
      at = col
    }
    return full ? joined + ';'.repeat(lastColumn - at) : joined
  })
  return BYTE_ORDER_MARK + csv.join('\r\n')
}
