// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { copyText } from '@/lib/clipboard'
import type { SheetPage } from './cells'
import {
  clearBox,
  copyBox,
  htmlOfText,
  lastClipText,
  looksLikeRange,
  pasteAt,
  rememberClip,
  textOfHtml,
} from './clip'
import { evaluator } from './evaluator'

const page = (cells: SheetPage['cells'], bold?: SheetPage['bold']): SheetPage => ({ name: 'a', cells, bold })
/**
 * Remembers the clip as well, so a later paste of the same text takes the path for own cells, with
 * formulas and marks.
 */
function copy(of: SheetPage, c1: number, r1: number, c2: number, r2: number, locale = 'en-GB') {
  const compute = evaluator([of])
  const clip = copyBox(of, { c1, r1, c2, r2 }, (col, row) => compute(0, col, row), locale)
  rememberClip(clip)
  return clip
}

it('copies what cells show, without the empty ends of the box', () => {
  // A9 lies below the box, so C3 is the furthest filled cell and makes the clip 3 by 3. The sum is
  // rounded to 15 digits, which turns 0.30000000000000004 into 0.3, and the tab and line end
  // within C3 become spaces.
  const of = page({ B2: '=0.1+0.2', C3: 'a\tb\nc', A9: '=1/0' })
  expect(copy(of, 0, 0, 3, 7)).toMatchObject({ cols: 3, rows: 3, text: '\t\t\n\t0.3\t\n\t\ta b c' })
  expect(copy(of, 1, 1, 1, 1, 'ru-RU').text).toBe('0,3')
  expect(copy(page({ A1: '1234567.5' }), 0, 0, 0, 0).text).toBe('1234567.5')
})

it('pastes its own formulas moved, and the texts of others as they are', () => {
  const of = page({ B2: '=A1+$A$1', B3: '7' }, { B2: true })
  const { text } = copy(of, 1, 1, 1, 2)
  // From B2 to D5 is 2 columns and 3 rows, so A1 becomes C4 while $A$1 stays. The box is one
  // column wide, which spares E6.
  const moved = pasteAt(page({ D5: 'old', D6: 'old', E6: 'stays' }), { col: 3, row: 4 }, text)!
  expect(moved.page).toMatchObject({ cells: { D5: '=C4+$A$1', D6: '7', E6: 'stays' }, bold: { D5: true } })
  expect(moved.box).toEqual({ c1: 3, r1: 4, c2: 3, r2: 5 })
  // One column left and one row up from A1 there is no cell.
  expect(pasteAt(of, { col: 0, row: 0 }, text)!.page.cells.A1).toBe('=#REF!+$A$1')

  const fromWindows = pasteAt(page({}), { col: 3, row: 4 }, text.replace('\n', '\r\n'))!
  expect(fromWindows.page.cells).toEqual({ D5: '=C4+$A$1', D6: '7' })

  // This text is not the remembered one, so its fields are trimmed and read as typed. The empty
  // field at the start of the second line clears A2, and the last line end adds no row.
  const plain = pasteAt(page({ A2: 'old' }), { col: 0, row: 0 }, ' a\t=b1\r\n\tc\r\n')!
  expect(plain.page.cells).toEqual({ A1: 'a', B1: '=b1', B2: 'c' })
  expect(plain.box).toEqual({ c1: 0, r1: 0, c2: 1, r2: 1 })
  expect(pasteAt(of, { col: 0, row: 0 }, '\n')).toBeNull()
  // An empty box still gives a clip of one cell, but its text is empty, and that ends the paste
  // before the clip is looked up.
  expect(pasteAt(of, { col: 1, row: 1 }, copy(of, 5, 5, 5, 5).text)).toBeNull()
})

it('forgets cells once something else is copied, in Velmo too', async () => {
  Object.assign(navigator, { clipboard: { writeText: async () => {} } })
  const { text } = copy(page({ A1: '7' }), 0, 0, 0, 0)
  // Hearing its own text leaves the clip the newest; a different text makes it forgotten.
  await copyText(text)
  expect(lastClipText()).toBe('7')
  await copyText('a message')
  expect(lastClipText()).toBe('')
})

it('other programs get codes as they were typed', () => {
  const of = page({
    A1: '+77015550102',
    B1: '8 701 555 01 02',
    A2: '007',
    B2: '4111111111111111',
    C1: '1 234,5',
  })
  expect(copy(of, 0, 0, 2, 1).text).toBe('+77015550102\t8 701 555 01 02\t1234.5\n007\t4111111111111111\t')
})

// Quotes are taken off when they close right before a tab, a line end or the end of the text, and
// hold a tab or line end themselves. So "Yes" and "one" keep theirs.
it.each([
  ['"a\r\nb"', { B2: 'a\nb' }],
  ['x\t"a\t""b"""\n"c\nd"\te\n', { B2: 'x', C2: 'a\t"b"', B3: 'c\nd', C3: 'e' }],
  ['"Yes" he said', { B2: '"Yes" he said' }],
  ['"one"\t"two\n3"" pipe', { B2: '"one"', C2: '"two', B3: '3"" pipe' }],
])('%j pasted into B2 changes nothing else', (text, pasted) => {
  const around = { A2: 'left', D2: 'right', B4: 'below' }
  const before = page({ ...around, B2: 'old' })
  expect(pasteAt(before, { col: 1, row: 1 }, text)!.page.cells).toEqual({ ...around, ...pasted })
})

it('reads the first table of a page, and writes one', () => {
  const html =
    '<b>x</b><TABLE><tr><th>Big<br>one</th><td> 1 &amp;&nbsp;2 </td></tr><tr><td></td><td>&lt;b&gt;</td></tr></TABLE>'
  expect(textOfHtml(html)).toBe('Big one\t1 & 2\n\t<b>')
  expect(textOfHtml(htmlOfText('a<b\t"&"\n\tc'))).toBe('a<b\t"&"\n\tc')
  expect(textOfHtml('<p>none</p>')).toBe('')
})

it.each([
  ['one\n', false],
  ['a\r\nb', true],
  ['a\tb', true],
])('%o fills several cells: %o', (text, several) => expect(looksLikeRange(text)).toBe(several))

// B2 has a mark but no text, and loses it all the same; C1 is one column past the box.
it('clears a box with its marks, and nothing around it', () =>
  expect(
    clearBox(page({ A1: '1', C1: '3' }, { B2: true, C1: true }), { c1: 0, r1: 0, c2: 1, r2: 1 }),
  ).toEqual(page({ C1: '3' }, { C1: true })))
