import { onCopied } from '@/lib/clipboard'
import { type CellBox, filledIn, type ValueAt } from './boxes'
import { addr, type CellPos, parseAddr, type SheetPage } from './cells'
import { closingQuote, textInQuotes } from './quotes'
import { moveFormula } from './rewrite'
import { readTyped, thousandsSign } from './typed-number'
import { type CellValue, display, isCode } from './values'

/** What was copied; its cells have the addresses that they would have if it began in A1. */
export type SheetClip = {
  origin: CellPos
  cols: number
  rows: number
  cells: SheetPage['cells']
  bold: Record<string, true>
  /** What other programs get. */
  text: string
}

let clip: SheetClip | null = null
let isNewest = false
let stopHearing = () => {}

/** For all sheets, until the next one. */
export function rememberClip(next: SheetClip) {
  clip = next
  isNewest = true
  const forget = () => {
    isNewest = false
  }
  globalThis.addEventListener?.('blur', forget, { once: true })
  stopHearing()
  stopHearing = onCopied(text => text === next.text || forget())
}

/** Empty once something else was copied, or may have been while the person was elsewhere. */
export const lastClipText = () => (isNewest ? (clip?.text ?? '') : '')

const oneLine = (text: string) => text.replace(/\r\n?/g, '\n')

/** Null when something else was copied since. Windows gives line ends back in its own way. */
const recalledClip = (text: string) => (clip?.text === oneLine(text) ? clip : null)

/** What other programs read as the same number: without groups, and with the comma of the person's language. */
function copied(stored: string, value: CellValue, locale: string): string {
  if (isCode(stored)) return stored
  if (typeof value !== 'number') return display(value, locale)
  const text = String(Number(value.toPrecision(15)))
  return display(1.5, locale).includes(',') ? text.replace('.', ',') : text
}

export function copyBox(page: SheetPage, box: CellBox, valueAt: ValueAt, locale: string): SheetClip {
  const { c1, r1 } = box
  const filled = filledIn(page, box)
  const cols = filled.reduce((last, { col }) => Math.max(last, col - c1 + 1), 1)
  const rows = filled.reduce((last, { row }) => Math.max(last, row - r1 + 1), 1)
  const cells: SheetClip['cells'] = {}
  const bold: SheetClip['bold'] = {}
  const lines: string[][] = Array.from({ length: rows }, () => Array<string>(cols).fill(''))
  for (const { col, row, key, text } of filled) {
    const place = addr(col - c1, row - r1)
    cells[place] = text
    if (page.bold?.[key]) bold[place] = true
    lines[row - r1]![col - c1] = copied(text, valueAt(col, row), locale).replace(/[\t\r\n]/g, ' ')
  }
  const text = lines.map(line => line.join('\t')).join('\n')
  return { origin: { col: c1, row: r1 }, cols, rows, cells, bold, text }
}

const ESCAPES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' }

export function htmlOfText(text: string): string {
  const cell = (field: string) => `<td>${field.replace(/[&<>]/g, sign => ESCAPES[sign]!)}</td>`
  const rows = text.split('\n').map(line => `<tr>${line.split('\t').map(cell).join('')}</tr>`)
  return `<table>${rows.join('')}</table>`
}

/** The first table of a page, as lines of fields; empty without one. Nothing of it is run or loaded. */
export function textOfHtml(html: string): string {
  const table = new DOMParser().parseFromString(html, 'text/html').querySelector('table')
  if (!table) return ''
  for (const line of table.querySelectorAll('br')) line.replaceWith(' ')
  const field = (cell: Element) => (cell.textContent ?? '').replace(/\s+/g, ' ').trim()
  return [...table.rows].map(row => [...row.cells].map(field).join('\t')).join('\n')
}

/** Whether it fills more than one cell. */
export const looksLikeRange = (text: string) => /[\t\n]/.test(oneLine(text).replace(/\n$/, ''))

type Pasted = { page: SheetPage; box: CellBox }

/** Null: there is nothing to paste. */
export function pasteAt(page: SheetPage, target: CellPos, text: string, locale?: string): Pasted | null {
  if (!text) return null
  const own = recalledClip(text)
  return own ? pasteClip(page, target, own) : pasteText(page, target, text, locale)
}

/** What the page holds outside of the pasted box. */
function without<T>(entries: Record<string, T>, { c1, r1, c2, r2 }: CellBox): Record<string, T> {
  const rest = { ...entries }
  for (const key of Object.keys(entries)) {
    const place = parseAddr(key)
    if (place && place.col >= c1 && place.col <= c2 && place.row >= r1 && place.row <= r2) delete rest[key]
  }
  return rest
}

function pasteClip(page: SheetPage, target: CellPos, { origin, cols, rows, ...copy }: SheetClip): Pasted {
  const box = { c1: target.col, r1: target.row, c2: target.col + cols - 1, r2: target.row + rows - 1 }
  const [dc, dr] = [target.col - origin.col, target.row - origin.row]
  const cells = without(page.cells, box)
  const bold = without(page.bold ?? {}, box)
  for (const [key, text] of Object.entries(copy.cells)) {
    const { col, row } = parseAddr(key)!
    const place = addr(target.col + col, target.row + row)
    cells[place] = moveFormula(text, dc, dr)
    if (copy.bold[key]) bold[place] = true
  }
  return { page: { ...page, cells, bold }, box }
}

const PLAIN = /[^\t\n]*/y

/** A cell of several lines comes in quotes, as in CSV. Any other quote belongs to the text. */
function fieldsOf(text: string): string[][] {
  const lines: string[][] = [[]]
  for (let at = 0; at <= text.length; at++) {
    const close = text[at] === '"' ? closingQuote(text, at) : -1
    const endsField = close > 0 && /^[\t\n]?$/.test(text.charAt(close + 1))
    const isQuoted = endsField && /[\t\n]/.test(text.slice(at, close))
    PLAIN.lastIndex = at
    const field = isQuoted ? textInQuotes(text, at, close) : PLAIN.exec(text)![0]
    lines.at(-1)!.push(field.trim())
    at = isQuoted ? close + 1 : PLAIN.lastIndex
    if (text[at] === '\n') lines.push([])
  }
  return lines
}

function pasteText(page: SheetPage, { col, row }: CellPos, text: string, locale?: string): Pasted | null {
  const bare = oneLine(text).replace(/\n$/, '')
  if (!bare) return null
  const lines = fieldsOf(bare)
  const thousands = thousandsSign(locale)
  const cells = { ...page.cells }
  let cols = 1
  for (const [down, fields] of lines.entries()) {
    cols = Math.max(cols, fields.length)
    for (const [right, field] of fields.entries()) {
      const place = addr(col + right, row + down)
      if (field) cells[place] = readTyped(field, thousands)
      else delete cells[place]
    }
  }
  return {
    page: { ...page, cells },
    box: { c1: col, r1: row, c2: col + cols - 1, r2: row + lines.length - 1 },
  }
}

/** Marks on empty cells go too. */
export const clearBox = (page: SheetPage, box: CellBox): SheetPage => ({
  ...page,
  cells: without(page.cells, box),
  ...(page.bold && { bold: without(page.bold, box) }),
})
