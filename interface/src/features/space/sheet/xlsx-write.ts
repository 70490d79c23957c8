/*
 * Writes pages as a workbook file. Names are made acceptable first and references follow them;
 * then each cell becomes XML, formulas together with the value computed here. The remaining parts
 * tie the pages together by numbers: page n is `sheet{n}.xml`, `rId{n}` and `sheetId` n, and these
 * must agree across the parts. `writeXlsx` gathers the parts by path and zips them.
 */
import { strToU8, zipSync } from 'fflate'
import { cutText } from '@/lib/text/cut'
import { addr, defaultName, eachCell, type SheetPage } from './cells'
import { evaluator } from './evaluator'
import { fitsFile, renamePages, toFileFormula } from './file-formula'
import { asNumber, type CellValue, ERR, isCode, isError } from './values'
import { escapeText, escapeXml } from './xml'

/**
 * The same factor as in reading: 96 pixels are written as 13.71 and come back as 95.97, rounded to
 * 96.
 */
const PIXELS_PER_CHARACTER = 7
const LONGEST_NAME = 31
/** A page whose name begins or ends with an apostrophe is lost in other programs. */
const NAME_EDGES = /^[\s']+|[\s']+$/g

const PACKAGE = 'http://schemas.openxmlformats.org/package/2006'
const OFFICE = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
const MAIN = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main'
const TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml'

/** What workbook files allow as names of pages, each given once. */
function fileNames(pages: readonly SheetPage[]): string[] {
  const taken = new Set<string>()
  return pages.map((page, index) => {
    // Forbidden signs become blanks, so "A/B" turns into "A B". Of "[/]" nothing is left once the
    // edges are cut, and it gets a default name by its place.
    const allowed = page.name.replace(/[[\]:*?/\\]/g, ' ').replace(NAME_EDGES, '') || defaultName(index + 1)
    // Trimmed once more, as the cut may leave a blank or an apostrophe at the end.
    const name = cutText(allowed, 0, LONGEST_NAME).replace(NAME_EDGES, '')
    let free = name
    // Compared without case: after "Data", "DATA" becomes "DATA 2". Cutting to 28 leaves room for
    // a blank and two digits within the 31.
    for (let count = 2; taken.has(free.toLowerCase()); count++) free = `${cutText(name, 0, 28)} ${count}`
    taken.add(free.toLowerCase())
    return free
  })
}

/** The pages under those names, with the references that follow them. */
function underFileNames(pages: readonly SheetPage[]): readonly SheetPage[] {
  const names = fileNames(pages)
  // With no name changed, the pages are returned as they are and no formula is rewritten.
  if (names.every((name, index) => name === pages[index]!.name)) return pages
  // Old names in lower case to new ones. It is filled from the last page to the first, so an
  // earlier page overwrites a later one of the same name.
  const renamed = new Map<string, string>()
  // Of two pages with one name, references lead to the first.
  for (const [index, { name }] of [...pages.entries()].reverse())
    renamed.set(name.toLowerCase(), names[index]!)
  return pages.map((page, index) => {
    // The whole map is given at once. Renaming one by one could lead a reference to "A/B" on to "A
    // B" and from there to "A B 2".
    const cells = Object.entries(page.cells).map(([key, text]) => [key, renamePages(text, renamed)])
    return { ...page, name: names[index]!, cells: Object.fromEntries(cells) }
  })
}

/**
 * The text stands in the cell itself, so no part for shared strings is needed. `xml:space` keeps
 * blanks at its edges.
 */
const inlineText = (text: string) => ({
  type: 'inlineStr',
  content: `<is><t xml:space="preserve">${escapeText(text)}</t></is>`,
})

function plainCell(text: string): { type?: string; content: string } {
  // A code goes out as text, since "007" written as a number would come back as 7. "1 234,5" is
  // written as 1234.5 and "12%" as 0.12.
  const number = isCode(text) ? null : asNumber(text)
  return number === null ? inlineText(text) : { content: `<v>${number}</v>` }
}

function formulaCell(
  formula: string,
  written: string | null,
  value: CellValue,
): { type?: string; content: string } {
  // A formula that the file can't hold is written as text with its equals sign, and `readPage`
  // stores that text as it stands, so it is a formula again here.
  if (written === null) return inlineText(formula)
  const f = `<f>${escapeXml(written)}</f>`
  if (typeof value === 'number') return { content: `${f}<v>${value}</v>` }
  if (typeof value === 'boolean') return { type: 'b', content: `${f}<v>${value ? 1 : 0}</v>` }
  // Other programs have no word for a ring.
  const type = isError(value) && value !== ERR.circ ? 'e' : 'str'
  return { type, content: `${f}<v>${escapeText(value)}</v>` }
}

function sheetXml(
  page: SheetPage,
  names: ReadonlySet<string>,
  valueAt: (col: number, row: number) => CellValue,
) {
  // Indexed by row and full of holes; `forEach` skips the holes.
  const rows: { col: number; xml: string }[][] = []
  eachCell(page.cells, (col, row, text) => {
    // Cells beyond the edge of the file format are left out, and before their formulas are
    // computed.
    if (!text || !fitsFile({ col, row })) return
    const { type, content } = text.startsWith('=')
      ? formulaCell(text, toFileFormula(text, names), valueAt(col, row))
      : plainCell(text)
    const address = addr(col, row)
    // Style 1 is the second entry of `cellXfs` in `STYLES`, the bold one. Numbers need no type.
    const attributes = `${page.bold?.[address] ? ' s="1"' : ''}${type ? ` t="${type}"` : ''}`
    rows[row] ??= []
    rows[row].push({ col, xml: `<c r="${address}"${attributes}>${content}</c>` })
  })
  const parts: string[] = []
  // Only rows that hold something: one stray cell may lie a million rows down.
  rows.forEach((cells, row) => {
    // The format wants the cells of a row from left to right, whatever order the page holds them
    // in.
    cells.sort((a, b) => a.col - b.col)
    parts.push(`<row r="${row + 1}">${cells.map(cell => cell.xml).join('')}</row>`)
  })
  // The format asks for `cols` before `sheetData`.
  return `<worksheet xmlns="${MAIN}">${colsXml(page)}<sheetData>${parts.join('')}</sheetData></worksheet>`
}

function colsXml({ widths }: SheetPage): string {
  // Widths are kept by column from 0, while the file counts from 1.
  const columns = Object.entries(widths ?? {})
    .map(([column, pixels]) => ({ number: Number(column) + 1, width: pixels / PIXELS_PER_CHARACTER }))
    .sort((a, b) => a.number - b.number)
    .map(
      ({ number, width }) =>
        `<col min="${number}" max="${number}" width="${width.toFixed(2)}" customWidth="1"/>`,
    )
  // An empty `cols` element isn't allowed, so it is left out.
  return columns.length ? `<cols>${columns.join('')}</cols>` : ''
}

/**
 * Cells refer to `cellXfs` by position: 0 is plain, 1 uses the second font, which is bold. A
 * change of order here must be followed in `sheetXml`.
 */
const STYLES =
  `<styleSheet xmlns="${MAIN}"><fonts count="2"><font><sz val="11"/><name val="Calibri"/></font>` +
  '<font><b/><sz val="11"/><name val="Calibri"/></font></fonts>' +
  '<fills count="2"><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill></fills>' +
  '<borders count="1"><border><left/><right/><top/><bottom/><diagonal/></border></borders>' +
  '<cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs>' +
  '<cellXfs count="2"><xf numFmtId="0" fontId="0" fillId="0" borderId="0" xfId="0"/>' +
  '<xf numFmtId="0" fontId="1" fillId="0" borderId="0" xfId="0" applyFont="1"/></cellXfs></styleSheet>'

const relationship = (id: number, type: string, target: string) =>
  `<Relationship Id="rId${id}" Type="${OFFICE}/${type}" Target="${target}"/>`

const relationships = (items: string[]) =>
  `<Relationships xmlns="${PACKAGE}/relationships">${items.join('')}</Relationships>`

/**
 * Each part needs its type listed here; a page without an `Override` would count as plain XML.
 */
function contentTypes(pageNumbers: number[]): string {
  const override = (part: string, type: string) =>
    `<Override PartName="/xl/${part}.xml" ContentType="${TYPE}.${type}+xml"/>`
  return (
    `<Types xmlns="${PACKAGE}/content-types">` +
    '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>' +
    '<Default Extension="xml" ContentType="application/xml"/>' +
    override('workbook', 'sheet.main') +
    override('styles', 'styles') +
    pageNumbers.map(number => override(`worksheets/sheet${number}`, 'worksheet')).join('') +
    '</Types>'
  )
}

function workbookXml(pages: readonly SheetPage[]): string {
  const sheets = pages.map(
    ({ name }, index) => `<sheet name="${escapeXml(name)}" sheetId="${index + 1}" r:id="rId${index + 1}"/>`,
  )
  // `fullCalcOnLoad` asks the program that opens the file to compute every formula anew instead of
  // relying on the values written beside them.
  return (
    `<workbook xmlns="${MAIN}" xmlns:r="${OFFICE}"><sheets>${sheets.join('')}</sheets>` +
    '<calcPr calcId="191029" fullCalcOnLoad="1"/></workbook>'
  )
}

export function writeXlsx(given: readonly SheetPage[]): Uint8Array {
  // Everything below must work with the renamed pages: the evaluator and `names` look up the names
  // that the formulas now contain.
  const pages = underFileNames(given)
  const compute = evaluator(pages)
  const names = new Set(pages.map(page => page.name.toLowerCase()))
  // Page numbers from 1, shared by file names, content types and relationships. The styles take
  // the id after the last page.
  const numbers = pages.map((_, index) => index + 1)
  const parts: Record<string, string> = {
    '[Content_Types].xml': contentTypes(numbers),
    '_rels/.rels': relationships([relationship(1, 'officeDocument', 'xl/workbook.xml')]),
    'xl/styles.xml': STYLES,
    'xl/workbook.xml': workbookXml(pages),
    'xl/_rels/workbook.xml.rels': relationships([
      ...numbers.map(number => relationship(number, 'worksheet', `worksheets/sheet${number}.xml`)),
      relationship(pages.length + 1, 'styles', 'styles.xml'),
    ]),
  }
  for (const [index, page] of pages.entries())
    parts[`xl/worksheets/sheet${index + 1}.xml`] = sheetXml(page, names, (col, row) =>
      compute(index, col, row),
    )
  const packed = Object.entries(parts).map(([name, xml]) => [
    name,
    strToU8(`<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n${xml}`),
  ])
  return zipSync(Object.fromEntries(packed), { level: 6 })
}
