/*
 * Checks that a number survives each way into a sheet in the language it was shown in: typed,
 * pasted, and written to CSV and read back. `column` builds a page from texts and `valuesOf`
 * computes it, so results are compared as numbers and not as spellings. A table then fixes what
 * single texts are stored as in English and in German.
 */
import { expect, it } from 'vitest'
import { languageCodes, localeOf } from '@/i18n/languages'
import type { SheetPage } from './cells'
import { pasteAt } from './clip'
import { writeCsv } from './csv'
import { evaluator } from './evaluator'
import { readFile } from './read-file'
import { readTyped, thousandsSign, toType } from './typed-number'
import { display } from './values'

/**
 * 1.125 is the trap: shown as "1,125" in German, it looks like a thousand to an English reader.
 * The fractions are eighths and quarters, so the sum 1237050 is exact and `toEqual` can compare
 * it.
 */
const NUMBERS = [1250, 1234.5, 1.125, 0.125, -3, 1234567.25]
const SUM = NUMBERS.reduce((sum, number) => sum + number, 0)

/** The numbers of a page's first column, and what they come to. */
function valuesOf(page: SheetPage) {
  // Takes B1 for the sum, so a page given here must keep its own texts out of that cell.
  const pages = [{ ...page, cells: { ...page.cells, B1: `=SUM(A1:A${NUMBERS.length})` } }]
  const compute = evaluator(pages)
  return [...NUMBERS.map((_, row) => compute(0, 0, row)), compute(0, 1, 0)]
}

const column = (text: (number: number) => string): SheetPage => ({
  name: 'a',
  cells: Object.fromEntries(NUMBERS.map((number, row) => [`A${row + 1}`, text(number)])),
})

it.each([...languageCodes.map(localeOf), 'fa-IR', 'ar-EG'])(
  'in %s numbers come back as they are shown',
  locale => {
    const thousands = thousandsSign(locale)
    const all = [...NUMBERS, SUM]
    const typed = column(number => readTyped(display(number, locale), thousands))
    expect(valuesOf(typed)).toEqual(all)

    const lines = NUMBERS.map(number => display(number, locale)).join('\n')
    expect(valuesOf(pasteAt({ name: 'a', cells: {} }, { col: 0, row: 0 }, lines, locale)!.page)).toEqual(all)

    for (const page of [typed, column(number => `=${number}`), column(String)]) {
      // C1 gives the file further columns, so a CSV of one column and a wider one are both read
      // back.
      const wide = { ...page, cells: { ...page.cells, C1: 'x' } }
      for (const each of [page, wide]) {
        const [read] = readFile(new TextEncoder().encode(writeCsv([each], 0)), 'a.csv', locale)
        expect(valuesOf(read!)).toEqual(all)
      }
    }

    // What a workbook gave is opened, and its last digit typed anew.
    for (const stored of ['1.125', '1,125']) {
      const again = `${toType(stored, thousands).slice(0, -1)}5`
      expect(valuesOf({ name: 'a', cells: { A1: readTyped(again, thousands) } })[0]).toBe(1.125)
    }
  },
)

it.each([
  ['1,234.50', '1234.50', '1234.50'],
  ['1.234,50', '1234,50', '1234,50'],
  ['1,250', '1250', '1,250'],
  ['1.250', '1.250', '1250'],
  ['1,250 %', '1250 %', '1,250 %'],
  ['1,25', '1,25', '1,25'],
  ['1,250,00', '1,250,00', '1,250,00'],
  ['٣٬٢٥٠٫٥', '3250.5', '3250.5'],
  ['۰۰۷', '۰۰۷', '۰۰۷'],
  ['+1,555,123,456', '+1,555,123,456', '+1,555,123,456'],
  ['192.168.100.101', '192.168.100.101', '192.168.100.101'],
  ['150.000.000.000', '150.000.000.000', '150000000000'],
  ['05.03.2024', '05.03.2024', '05.03.2024'],
  ['=A1,250', '=A1,250', '=A1,250'],
])('%s is kept as %s in English and as %s in German', (text, english, german) =>
  expect([readTyped(text, thousandsSign('en-GB')), readTyped(text, thousandsSign('de-DE'))]).toEqual([
    english,
    german,
  ]),
)
