/*
 * Tests reading and writing of workbooks from both ends. Fixtures made by other programs and small
 * workbooks put together by `workbook` show what the reader accepts, corrects or refuses. For
 * writing, `back` sends pages through a file and reads them again, while `sheetOf` looks at the
 * raw XML, since a mistake made alike in both directions would go unnoticed in a round trip.
 */
import { readFileSync } from 'node:fs'
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { describe, expect, it } from 'vitest'
import type { SheetPage } from './cells'
import { evaluator } from './evaluator'
import { display } from './values'
import { readXlsx } from './xlsx-read'
import { writeXlsx } from './xlsx-write'

const fixture = (name: string) => readXlsx(readFileSync(new URL(`fixtures/${name}`, import.meta.url)))

/** A workbook of one page, from the inside of its parts. */
function workbook(
  sheet: string,
  { styles = '', strings = '', book = '<sheet name="One" r:id="rId1"/>' } = {},
) {
  // There is no relationships part, so `rId1` leads nowhere and the reader falls back to
  // `worksheets/sheet1.xml`.
  const parts = {
    'xl/workbook.xml': `<workbook>${book}</workbook>`,
    'xl/worksheets/sheet1.xml': `<worksheet>${sheet}</worksheet>`,
    'xl/styles.xml': styles,
    'xl/sharedStrings.xml': `<sst>${strings}</sst>`,
  }
  return zipSync(Object.fromEntries(Object.entries(parts).map(([name, xml]) => [name, strToU8(xml)])))
}

/**
 * The cells of the first page, for tests that care about nothing else.
 */
const cellsOf = (sheet: string, rest?: Parameters<typeof workbook>[1]) =>
  readXlsx(workbook(sheet, rest))[0]!.cells

describe('workbooks of other programs', () => {
  it('gives every formula the value that LibreOffice computed and put beside it', () => {
    const pages = fixture('libreoffice.xlsx')
    const compute = evaluator(pages)
    for (let row = 0; row < 32; row++) {
      // Column A holds the formulas, column B beside it the expected results.
      const [own, theirs] = [compute(0, 0, row), compute(0, 1, row)]
      // Numbers may differ in the last digits between two programs, so nine decimals are compared;
      // anything else must match as shown.
      if (typeof own === 'number') expect(own).toBeCloseTo(theirs as number, 9)
      else expect(display(own)).toBe(theirs)
    }
    expect(pages.map(page => page.name)).toEqual(['План (2)', 'Q1 Q2', "It's"])
    // References to pages with a blank or an apostrophe in their names keep their quotes, and the
    // apostrophe stays doubled.
    expect(pages[0]!.cells).toMatchObject({ A15: "=CONCAT('Q1 Q2'!A4,\"-\",'Q1 Q2'!A1)", A25: "='It's'!A1" })
    expect(pages[0]!.bold).toEqual({ A1: true })
  })

  it('reads dates, bold cells and widths, and passes over charts', () => {
    const [dates, last] = fixture('openpyxl.xlsx')
    // 89991234567 lies beyond the year 9999 and stands as a number. A5 falls on the day that
    // serial 0 stands for, a quarter of a day in. B2 is bold though it holds no text, and 400 is
    // the upper limit of widths.
    expect(dates).toEqual({
      name: 'Dates & <names>',
      cells: {
        A1: '05.03.2024',
        A2: '05.03.2024 18:00',
        A3: '89991234567',
        A4: '0.520833333333',
        A5: '30.12.1899 06:00',
        A6: '1234.5',
        B1: 'bold',
        B3: 'TRUE',
        B4: '=SUM(A5,1)',
        B5: '#N/A',
        B6: 'a\rb',
      },
      bold: { B1: true, B2: true },
      widths: { 0: 96, 2: 400 },
    })
    expect(last).toEqual({ name: 'Last', cells: { A1: 'x' } })
  })
})

describe('reading a workbook', () => {
  // Each row is the inside of a page and what A1 must hold then. Undefined means that no entry is
  // stored, as for string 9 of a list with one entry. The formula "elsewhere" shares number 0, but
  // no cell gives its text, so the value 7 stays.
  it.each([
    ['a string in pieces', '<c r="A1" t="s"><v>0</v></c>', 'аb & c'],
    ['a string that is missing', '<c r="A1" t="s"><v>9</v></c><c r="A1" t="s"/>', undefined],
    ['an address with signs', '<c t="str" r="$a$1"><v>x &#x1F600;&lt;</v></c>', 'x 😀<'],
    ['a name with a prefix', '<x:c r="A1"><x:v>1.10</x:v></x:c>', '1.1'],
    ['a number that is none', '<c r="A1"><v>12a</v></c>', '12a'],
    ['an empty number', '<c r="A1"><v></v></c>', undefined],
    [
      'a formula',
      '<c r="A1" t="str"><f>"a"&amp;_xlfn.CONCAT(\'It\'\'s\'!B1,"\'\'")</f><v>a</v></c>',
      "=\"a\"&CONCAT('It's'!B1,\"''\")",
    ],
    ['a formula that lies elsewhere', '<c r="A1"><f t="shared" si="0"/><v>7</v></c>', '7'],
    ['a text that was a formula', '<c r="A1" t="inlineStr"><is><t>=SUM(</t></is></c>', '=SUM('],
    ['a comment and marked text', '<!-- <c r="A1"> --><c r="A1" t="str"><v><![CDATA[<b>]]></v></c>', '<b>'],
  ])('%s', (_, xml, text) => {
    // One string in two pieces, the first a Cyrillic letter, with a reading aid that must not show
    // up in the result.
    const strings =
      '<si><r><t>а</t></r><r><rPr><b/></rPr><t xml:space="preserve">b &amp; c</t></r><rPh><t>ア</t></rPh></si>'
    expect(cellsOf(`<sheetData>${xml}</sheetData>`, { strings }).A1).toBe(text)
  })

  it('gives each cell of a column its own formula where only the first one has the text', () => {
    // Builds 50 cells: the first has the formula and the value 2, the other 49 just the shared
    // number and `value` as the file's result.
    const column = (letter: string, number: number, formula: string, value = '4') =>
      `<c r="${letter}1"><f t="shared" ref="${letter}1:${letter}50" si="${number}">${formula}</f><v>2</v></c>` +
      Array.from({ length: 49 }, (_, row) => {
        const content = `<f t="shared" si="${number}"/><v>${value}</v>`
        return `<c r="${letter}${row + 2}">${content}</c>`
      }).join('')
    // Column G holds dates as text, which makes `G2-G1` impossible to compute here; K3 does the
    // same to a single cell of column J.
    const cells = cellsOf(
      '<c r="A1"><v>1</v></c><c r="A2"><v>2</v></c><c r="Z1"><f>SUM(B1:B50)</f><v>0</v></c>' +
        Array.from({ length: 51 }, (_, n) => `<c r="G${n + 1}" t="str"><v>05.03.${1970 + n}</v></c>`).join(
          '',
        ) +
        column('B', 0, 'A1*2') +
        column('C', 1, 'One!$A1+One!A$1:B1') +
        column('D', 2, 'XLOOKUP(A1,A:A,B:B)', 'found') +
        column('E', 3, 'G2-G1', '1') +
        column('F', 4, 'E1*A1', '0') +
        column('H', 5, 'TODAY()+A1', '07.03.2024') +
        column('I', 6, 'A1/Y1', '') +
        '<c r="K3" t="str"><v>05.03.2024</v></c>' +
        column('J', 7, 'K1+1', '1'),
    )
    // From row 1 to row 50 relative references move by 49, while parts behind a dollar sign stay:
    // `A$1:B1` becomes `A$1:B50`.
    expect(cells).toMatchObject({ B1: '=A1*2', B2: '=A2*2', B50: '=A50*2', C50: '=One!$A50+One!A$1:B50' })
    // What can't be computed here keeps the file's values, and others go on counting with them.
    expect(cells).toMatchObject({ D1: '=XLOOKUP(A1,A:A,B:B)', D2: 'found', E50: '1', H50: '07.03.2024' })
    // The decision falls cell by cell: J3 depends on the date in K3 and keeps its value, while its
    // neighbours become formulas.
    expect(cells).toMatchObject({ J2: '=K2+1', J3: '1', J50: '=K50+1' })
    // I50 becomes a formula although the file gives it an empty value.
    expect(cells).toMatchObject({ F50: '=E50*A50', I50: '=A50/Y50' })
    cells.A50 = '7'
    // Z1 sums column B, which doubles A1, A2 and A50: 1, 2 and 7 give 2 + 4 + 14 = 20. The file's
    // own values would give another sum, so this shows that the filled formulas are computed.
    expect(evaluator([{ name: 'One', cells }])(0, 25, 0)).toBe(2 + 4 + 14)
  })

  it('finds parts whatever the case of their names, and cells without an address', () => {
    // The second row has no number and its first cell is C2, so the next one is D2. In row 5 the
    // empty cell still takes column A, which puts 4 into B5. The last row follows as 6; its cell
    // with the address "?" is dropped, and 5 takes column A.
    const bytes = zipSync({
      'xl/Workbook.xml': strToU8('<workbook><sheet name="One" r:id="rId1"/></workbook>'),
      'xl/_rels/workbook.xml.rels': strToU8('<Relationship Id="rId1" Target="/XL/Worksheets/Sheet1.XML"/>'),
      'xl/worksheets/sheet1.xml': strToU8(
        '<row><c><v>1</v></c><c t="s"><v>0</v></c></row><row><c r="C2"><v>2</v></c><c><v>3</v></c></row>' +
          '<row r="5"><c/><c><v>4</v></c></row><row><c r="?"><v>9</v></c><c><v>5</v></c></row>',
      ),
      'xl/SharedStrings.xml': strToU8('<sst><si><t>text</t></si></sst>'),
    })
    expect(readXlsx(bytes)[0]!.cells).toEqual({ A1: '1', B1: 'text', C2: '2', D2: '3', B5: '4', A6: '5' })
  })

  it('knows a date by its format and the year from which days count', () => {
    // Format 170 has a d and a y just in its colour and its quoted text, so it is no date. The
    // `xf` in `cellStyleXfs` is one, and if it were counted every index would move by one. Font 1
    // has its bold switched off by `val="0"`.
    const styles =
      '<numFmts><numFmt numFmtId="170" formatCode="[Red]&quot;day&quot;0"/><numFmt numFmtId="171" formatCode="D MMM"/></numFmts>' +
      '<fonts><font/><font><b val="0"/></font></fonts><cellStyleXfs><xf numFmtId="14"/></cellStyleXfs>' +
      '<cellXfs><xf/><xf numFmtId="170" fontId="1"/><xf numFmtId="171"/><xf numFmtId="45"/></cellXfs>'
    const cells = [0, 1, 2, 3].map(style => `<c r="A${style + 1}" s="${style}"><v>1000</v></c>`).join('')
    // The sheet has neither name nor id here, so the default name and the default part are used.
    const book = '<workbookPr date1904="1"/><sheet/>'
    // 1000 days after 30.12.1899. Counting from 1904 moves it by 1462 days, to 27.09.1906.
    const date = '26.09.1902'
    expect(readXlsx(workbook(cells, { styles }))[0]).toEqual({
      name: 'One',
      cells: { A1: '1000', A2: '1000', A3: date, A4: date },
    })
    expect(readXlsx(workbook(cells, { styles, book }))[0]).toMatchObject({
      name: 'Лист1',
      cells: { A3: '27.09.1906' },
    })
  })

  it('refuses what is no workbook, and pages too large to unpack', () => {
    expect(() => readXlsx(strToU8('name;price'))).toThrow()
    // A proper archive without `xl/workbook.xml`: that part reads as empty, and so no page is
    // found.
    expect(() => readXlsx(zipSync({ 'word/document.xml': strToU8('<x/>') }))).toThrow(/^not-xlsx$/)
    // The sheet's part exists and has a cell, but lies outside `worksheets`, so the workbook ends
    // up without a page.
    const chart = { book: '<sheet name="Chart" r:id="rId1"/>' }
    const bytes = zipSync({
      'xl/workbook.xml': strToU8(chart.book),
      'xl/_rels/workbook.xml.rels': strToU8('<Relationship Id="rId1" Target="chartsheets/sheet1.xml"/>'),
      'xl/chartsheets/sheet1.xml': strToU8('<c r="A1"><v>1</v></c>'),
    })
    expect(() => readXlsx(bytes)).toThrow(/^not-xlsx$/)
    // One megabyte above the limit. The zeros pack into a small file, and the size noted in the
    // archive is enough to refuse it.
    const bomb = zipSync({
      'xl/workbook.xml': strToU8('<sheet/>'),
      'xl/worksheets/sheet1.xml': [new Uint8Array(101 * 1024 * 1024), { level: 1 }],
    })
    expect(() => readXlsx(bomb)).toThrow(/^too-large$/)
  })

  it.each([
    ['unclosed cells', '<c r="A1">'],
    ['unclosed cells, more than are read', '<c>'],
    ['unclosed tags', '<c r="A1"'],
    ['unclosed quotes', '<c r="'],
    ['ends without a start', '</c>'],
  ])('refuses a million signs of %s at once, and no empty page', (_, piece) => {
    // About a million characters in all; `repeat` cuts a fractional count down to a whole one.
    const bytes = workbook(piece.repeat(1_000_000 / piece.length))
    const start = performance.now()
    expect(() => readXlsx(bytes)).toThrow(/^not-xlsx$/)
    // An empty page is fine, unlike one whose cells were lost.
    expect(cellsOf('<sheetData/>')).toEqual({})
    // Read again and again from the start, it would take minutes; a busy machine takes seconds.
    expect(performance.now() - start).toBeLessThan(10_000)
  })
})

describe('writing a workbook', () => {
  const back = (...pages: SheetPage[]) => readXlsx(writeXlsx(pages))
  // The XML of the first page, as another program would find it.
  const sheetOf = (bytes: Uint8Array) => strFromU8(unzipSync(bytes)['xl/worksheets/sheet1.xml']!)

  it('reads back as it was', () => {
    // Picks what a round trip could lose: blanks and a line break at the edges, text that looks
    // like an escape, a semicolon inside quotes, an unknown function, a column past Z and a page
    // without cells. Widths pass through two decimals: 44 becomes 6.29 and then 44.03, which
    // rounds back.
    const pages: SheetPage[] = [
      {
        name: 'A & "B"',
        cells: {
          B2: ' <x>\n',
          A1: '1.5',
          AA1: 'far',
          A3: '_x000D_',
          A4: "=Лист2!A1&';'",
          A5: '="a;b"',
          A6: '=FOO(1)',
        },
        bold: { A1: true },
        widths: { 3: 96, 30: 44 },
      },
      { name: 'Лист2', cells: {} },
    ]
    expect(back(...pages)).toEqual(pages)
  })

  // The left side is stored in A1, the right is the whole cell in the file. Localised functions
  // and semicolons turn into English names and commas, `ROUND` gets the second argument it lacks,
  // and a sign that XML forbids is dropped. The angle brackets around the expected XML make sure
  // that nothing else stands beside it.
  it.each([
    ['1 234,5', '<c r="A1"><v>1234.5</v></c>'],
    ['12%', '<c r="A1"><v>0.12</v></c>'],
    ['0.1', '<c r="A1"><v>0.1</v></c>'],
    ['007', '<c r="A1" t="inlineStr"><is><t xml:space="preserve">007</t></is></c>'],
    ['+79991234567', '<c r="A1" t="inlineStr"><is><t xml:space="preserve">+79991234567</t></is></c>'],
    ['a\u0001b', '<c r="A1" t="inlineStr"><is><t xml:space="preserve">ab</t></is></c>'],
    ['=1/3', '<c r="A1"><f>1/3</f><v>0.3333333333333333</v></c>'],
    ['=1/0', '<c r="A1" t="e"><f>1/0</f><v>#DIV/0!</v></c>'],
    ['=A1', '<c r="A1" t="str"><f>A1</f><v>#CIRC!</v></c>'],
    ['=round(sum(1,2.4))', '<c r="A1"><f>ROUND(SUM(1,2.4),0)</f><v>3</v></c>'],
    ['=ложь()', '<c r="A1" t="b"><f>FALSE()</f><v>0</v></c>'],
    [
      '=сцеп("a";"<")',
      '<c r="A1" t="str"><f>_xlfn.CONCAT(&quot;a&quot;,&quot;&lt;&quot;)</f><v>a&lt;</v></c>',
    ],
  ])('%j', (text, xml) =>
    expect(sheetOf(writeXlsx([{ name: 'a', cells: { A1: text } }]))).toContain(`>${xml}<`),
  )

  // Unclosed brackets and quotes, a wrong number of arguments, a page that doesn't exist, a column
  // past the last one, a broken reference and a formula that is too long.
  it.each([
    '=SUM(',
    '=SUM()',
    '=1+ABS(1,2)',
    '="open',
    '=Nope!A1',
    '=ZZZ1',
    '=SUM(#REF!:B1)',
    `=1${'+1'.repeat(50_000)}`,
  ])('writes %.30s, which others would call damaged, as a text that becomes a formula here', formula => {
    const page = { name: 'a', cells: { A1: formula } }
    expect(sheetOf(writeXlsx([page]))).not.toContain('<f>')
    // Nothing is lost by writing it as text: the equals sign makes it the same formula when it is
    // read here.
    expect(back(page)).toEqual([page])
  })

  it('gives pages names that are allowed, and references follow', () => {
    // "DATA" differs from "Data" just by case, "A/B" turns into the name that the next page
    // already has, and "[/]" and the empty name leave nothing to use.
    const names = ['Data', 'DATA', '[/]', "'It's'", 'x'.repeat(40), 'A/B', 'A B', '']
    const cells = { A1: "='DATA'!B1+'A/B'!B1+'A B'!B1+''It's''!B1" }
    const pages = back(
      ...names.map((name, index) => ({ name, cells: { ...(index ? {} : cells), B1: String(index) } })),
    )
    expect(pages.map(page => page.name)).toEqual([
      'Data',
      'DATA 2',
      'Лист3',
      "It's",
      'x'.repeat(31),
      'A B',
      'A B 2',
      'Лист8',
    ])
    // `DATA` leads to the first page of that name. The reference to "A/B" becomes "A B" while the
    // one to "A B" moves on to "A B 2", so each still reaches the page it meant.
    expect(pages[0]!.cells.A1).toBe("=Data!B1+'A B'!B1+'A B 2'!B1+'It's'!B1")
  })

  it('keeps to the cells that other programs have', () => {
    // Column ZZZ is number 18278, past the 16384 of the file format, and row 9999999 is past its
    // 1048576 rows.
    expect(back({ name: 'a', cells: { A1: 'x', ZZZ1: 'y', A9999999: 'z' } })[0]!.cells).toEqual({ A1: 'x' })
  })
})
