/*
 * Checks that CSV text turns into the right cells, that pages turn into the right text, and that
 * what was written reads back the same. Most cases are about finding the separator, quotes and
 * line ends; the others set bounds for size and time.
 */
import { expect, it } from 'vitest'
import type { SheetPage } from './cells'
import { readCsv, writeCsv } from './csv'

// In '1,5;2,5' commas are more frequent, yet the semicolon wins because each row has the same
// number of them. In 'a,b,x;c' the second row has none, so the comma wins. A quote that never
// closes takes the rest of the text.
it.each([
  ['a;b,c;d', { A1: 'a', B1: 'b,c', C1: 'd' }],
  ['a,b\tc', { A1: 'a', B1: 'b\tc' }],
  ['a\tb\n"c;\r\n""d"""\t=1', { A1: 'a', B1: 'b', A2: 'c;\r\n"d"', B2: '=1' }],
  ['\uFEFFone\r\n\r\n two \r3', { A1: 'one', A3: ' two ', A4: '3' }],
  ['a;"b"c"d";;"e;f\n', { A1: 'a', B1: 'bc"d"', D1: 'e;f\n' }],
  ['"";x;""""', { B1: 'x', C1: '"' }],
  ['', {}],
  ['1,5;2,5', { A1: '1,5', B1: '2,5' }],
  ['a;b\n\n"c,d,e\n,";f,g,h\n', { A1: 'a', B1: 'b', A3: 'c,d,e\n,', B3: 'f,g,h' }],
  ['a,b,x;c\nd,e\n', { A1: 'a', B1: 'b', C1: 'x;c', A2: 'd', B2: 'e' }],
  ['"a;b;c",d\n', { A1: 'a;b;c', B1: 'd' }],
  ['Prices\na,1\n', { A1: 'Prices', A2: 'a', B2: '1' }],
  ['sep=;\r\na,b,c;d\r\ne', { A1: 'a,b,c', B1: 'd', A2: 'e' }],
  ['SEP=|\n1|2', { A1: '1', B1: '2' }],
])('reads %j', (text, cells) => expect(readCsv(text)).toEqual({ name: 'Лист1', cells }))

it('reads 200,000 fields and no more, and long texts at once', () => {
  // Each row fills two fields, 300,000 together, so reading stops part of the way; empty fields do
  // not count.
  expect(Object.keys(readCsv('a;b;;\n'.repeat(150_000)).cells)).toHaveLength(200_000)
  const start = performance.now()
  // The first quote opens the field and the other 1,000,000 are 500,000 doubled ones.
  expect(readCsv('"'.repeat(1_000_001)).cells.A1).toHaveLength(500_000)
  // Read again and again from the start, it would take minutes; a busy machine takes seconds.
  expect(performance.now() - start).toBeLessThan(10_000)
})

it('writes what cells show, for spreadsheets with a decimal comma', () => {
  const pages: SheetPage[] = [
    {
      name: 'a',
      cells: { A1: '=1/4', B1: '1.5', A2: '=2>1', B3: 'x;"y"\n', C1: '', D1: "=b!A1&','", A4: '=b!A1' },
    },
    { name: 'b', cells: { A1: 'a, b' } },
  ]
  expect(writeCsv(pages, 0)).toBe('\uFEFF0,25;1.5;;#NAME?\r\ntrue;;;\r\n;"x;""y""\n";;\r\na, b;;;')
  expect(writeCsv([{ name: 'a', cells: {} }], 0)).toBe('\uFEFF')
})

it('reads back what it wrote, also a single column with commas', () => {
  // Unquoted, the commas in A1 and A2 would part fields on the way back.
  const cells = { A1: '1,5', A2: '2,5', A3: 'a\tb', A5: 'c' }
  expect(readCsv(writeCsv([{ name: 'a', cells }], 0)).cells).toEqual(cells)
  const wide = { ...cells, C2: 'd, e, f', B5: '1;2' }
  expect(readCsv(writeCsv([{ name: 'a', cells: wide }], 0)).cells).toEqual(wide)
})

it('leaves out empty ends of rows when a stray cell lies far away', () => {
  // A full grid would be 1,048,576 rows of 16,384 fields, far past the limit for padding.
  const text = writeCsv([{ name: 'a', cells: { A1: '1', C2: '2', XFD1048576: 'x' } }], 0)
  expect(text.startsWith('\uFEFF1\r\n;;2\r\n\r\n')).toBe(true)
  expect(text.endsWith(`\r\n\r\n${';'.repeat(16_383)}x`)).toBe(true)
})
