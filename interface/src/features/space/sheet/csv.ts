/*
 * Turns CSV text into a page and a page into CSV text. Reading first settles the separator from a
 * line that names it or from counts in the first rows, then walks the text once, field by field.
 * Writing computes formulas, gathers the filled cells by row and joins them with semicolons. Both
 * rely on rows having equal numbers of separators: the writer pads them, and the reader takes that
 * as a sign of the semicolon.
 */
import { addr, defaultName, eachCell, MAX_CELLS, type SheetPage } from './cells'
import { evaluator } from './evaluator'
import { closingQuote, textInQuotes } from './quotes'
import { type CellValue, formatNumber } from './values'

const BYTE_ORDER_MARK = '\uFEFF'
/** Past this many fields rows end with their last filled one. */
const MOST_FIELDS = 5_000_000

const SEPARATORS = [';', ',', '\t'] as const
const FIRST_ROWS = 10
/** A first line that only names the separator. */
const NAMED = /^sep=([^\w\s"]|\t)(?:\r?\n|\r|$)/i

/** How often each separator stands in the first filled rows, outside of quotes. */
function countSeparators(text: string) {
  const rows: Record<(typeof SEPARATORS)[number], number>[] = []
  let isNewRow = true
  let isNewField = true
  for (let at = 0; at < text.length; at++) {
    const sign = text[at]!
    const separator = SEPARATORS.find(each => each === sign)
    const endsRow = sign === '\n' || sign === '\r'
    // Rows without any text are passed over, so blank lines do not spoil the comparison of counts.
    if (isNewRow && !endsRow) {
      if (rows.length === FIRST_ROWS) break
      rows.push({ ';': 0, ',': 0, '\t': 0 })
    }
    if (separator) rows.at(-1)![separator]++
    if (sign === '"' && isNewField) {
      const end = closingQuote(text, at)
      // Without a closing quote the rest is one field, with no separators left to count.
      if (end < 0) break
      at = end
    }
    isNewRow = endsRow
    isNewField = endsRow || separator !== undefined
  }
  return rows
}

/** Null where nothing parts the fields: each row is one. */
export function separatorOf(text: string): string | null {
  const named = NAMED.exec(text)
  if (named) return named[1]!
  const rows = countSeparators(text)
  const [first] = rows
  if (!first) return null
  // Even counts outweigh more frequent commas, which may be decimal ones: '1,5;2,5' has one
  // semicolon and two commas.
  if (first[';'] && rows.every(row => row[';'] === first[';'])) return ';'
  const best = SEPARATORS.reduce((best, sign) => (first[sign] > first[best] ? sign : best))
  if (first[best]) return best
  // The first row may be a title: 'Prices' followed by 'a,1' is parted by commas.
  return rows.some(row => row[',']) ? ',' : null
}

export function readCsv(source: string, name = defaultName(1)): SheetPage {
  const text = source.startsWith(BYTE_ORDER_MARK) ? source.slice(1) : source
  const separator = separatorOf(text) ?? ','
  // A named separator may be a sign such as ] or ^, hence the backslash. Being sticky, the pattern
  // matches right at `lastIndex`, if need be with nothing.
  const plain = new RegExp(`[^\\${separator}\\r\\n]*`, 'y')
  const cells: SheetPage['cells'] = {}
  let [at, col, row, count] = [NAMED.exec(text)?.[0].length ?? 0, 0, 0, 0]

  /** The inside of quotes that open at `at`. */
  function quoted(): string {
    const start = at
    const end = closingQuote(text, start)
    at = end < 0 ? text.length : end + 1
    return textInQuotes(text, start, end)
  }

  while (at < text.length && count < MAX_CELLS) {
    // Text after a closing quote still belongs to the field: "b"c gives bc.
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
      // The two signs of a Windows line end make one row.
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

const QUOTED = /[;"\r\n]/
/** In a single column nothing else tells that commas part no fields. */
const QUOTED_ALONE = /[;,\t"\r\n]/

export function writeCsv(pages: readonly SheetPage[], index: number): string {
  const compute = evaluator(pages)
  const lines: { col: number; text: string }[][] = []
  let lastColumn = 0
  eachCell(pages[index]?.cells ?? {}, (col, row, text) => {
    if (!text) return
    lastColumn = Math.max(lastColumn, col)
    lines[row] ??= []
    lines[row].push({ col, text: text.startsWith('=') ? shown(compute(index, col, row)) : text })
  })
  // Several columns bring semicolons into each padded row, so commas need no quotes there.
  const quoted = lastColumn === 0 && lines.length > 1 ? QUOTED_ALONE : QUOTED
  const field = (text: string) => (quoted.test(text) ? `"${text.replaceAll('"', '""')}"` : text)
  const full = lines.length * (lastColumn + 1) <= MOST_FIELDS
  // `Array.from` also visits the gaps in `lines`, so a row without cells still gets its line and
  // later rows keep their places.
  const csv = Array.from(lines, line => {
    let at = 0
    let joined = ''
    for (const { col, text } of line?.sort((a, b) => a.col - b.col) ?? []) {
      joined += ';'.repeat(col - at) + field(text)
      at = col
    }
    return full ? joined + ';'.repeat(lastColumn - at) : joined
  })
  return BYTE_ORDER_MARK + csv.join('\r\n')
}
