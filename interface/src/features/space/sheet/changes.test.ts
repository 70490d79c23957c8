/*
 * Checks the edits of a page: setting a cell, moving rows and columns, sorting, summing and
 * marking bold. Pages are built from rows of texts, and where an edit needs computed values, a
 * real evaluator supplies them.
 */
import { expect, it } from 'vitest'
import { boxAt } from './boxes'
import { addr, type SheetPage } from './cells'
import { autosum, setBold, setCell, shift, sortRows } from './changes'
import { evaluator } from './evaluator'

/**
 * An empty text leaves no key, as in a stored page.
 */
const page = (rows: string[][], more: Partial<SheetPage> = {}): SheetPage => {
  const cells: SheetPage['cells'] = {}
  for (const [row, texts] of rows.entries())
    for (const [col, text] of texts.entries()) if (text) cells[addr(col, row)] = text
  return { name: 'Sheet1', cells, ...more }
}
const valuesOf = (of: SheetPage) => {
  const compute = evaluator([of])
  return (col: number, row: number) => compute(0, col, row)
}

it('keeps formulas in one form, and other texts as typed', () => {
  const typed = ['=сумм(a1;a2) ', ' two  ', '1,5'].map(text => setCell(page([]), { col: 0, row: 2 }, text))
  expect(typed.map(({ cells }) => cells.A3)).toEqual(['=SUM(A1,A2)', ' two  ', '1,5'])
  // An unchanged text gives back the very same page, which toBe checks by identity; an emptied
  // cell loses its key.
  const same = page([['1']])
  expect(setCell(same, { col: 0, row: 0 }, '1')).toBe(same)
  expect(setCell(same, { col: 0, row: 0 }, '').cells).toEqual({})
})

it('references, marks and widths follow when rows and columns come and go', () => {
  const before = page([['1', '=A3', '=A$5'], [], ['3'], ['4', 'x'], ['5']], {
    bold: { B4: true },
    widths: { 1: 50, 2: 60 },
  })
  // Rows 3 and 4 go. A3 pointed into them and becomes #REF!, while A$5 follows its cell up to A$3
  // despite the dollar sign.
  expect(shift(before, 'row', 2, -2)).toEqual({
    ...before,
    cells: { A1: '1', B1: '=#REF!', C1: '=A$3', A3: '5' },
    bold: {},
  })
  expect(shift(before, 'col', 1, 1)).toMatchObject({
    cells: { A1: '1', C1: '=A3', C4: 'x' },
    bold: { C4: true },
    widths: { 2: 50, 3: 60 },
  })
  // The width 50 goes with its column, and 60 moves from index 2 to 1.
  expect(shift(before, 'col', 1, -1).widths).toEqual({ 1: 60 })
})

it('sorts the rows under the head, with empty ones last both ways, and each keeps its own references', () => {
  const before = page([['Head'], ['3'], ['', 'empty'], ['1', '=A4*2+$A$4+A1'], ['x'], ['12']], {
    bold: { B4: true },
  })
  const column = (way: 1 | -1) => {
    const { cells } = sortRows(before, 0, way, valuesOf(before), 'en')
    return [1, 2, 3, 4, 5, 6].map(row => cells[`A${row}`] ?? '')
  }
  // 12 stands behind 3 because numbers are compared by value, not as text.
  expect(column(1)).toEqual(['Head', '1', '3', '12', 'x', ''])
  expect(column(-1)).toEqual(['Head', 'x', '12', '3', '1', ''])
  const up = sortRows(before, 0, 1, valuesOf(before), 'en')
  // The row of "1" moves from 4 to 2: references to its own row go with it, even the absolute one,
  // while A1 stays. The row without a key in column A ends up last, at 6.
  expect(up).toMatchObject({ cells: { B2: '=A2*2+$A$2+A1', B6: 'empty' }, bold: { B2: true } })
})

it('sums the numbers above, or else those to the left', () => {
  const of = page([
    ['', 'Price'],
    ['', '2'],
    ['1', '=B2*2'],
    ['5', ''],
  ])
  const sums = [
    { col: 1, row: 3 },
    { col: 1, row: 0 },
    { col: 2, row: 2 },
    { col: 4, row: 4 },
  ]
  // Above B4 the numbers run from B3, a formula's result, to B2 and stop at "Price". C3 has none
  // above and takes A3:B3 to its left; the other two find none either way.
  expect(sums.map(cell => autosum(cell, valuesOf(of)))).toEqual(['=SUM(B2:B3)', null, '=SUM(A3:B3)', null])
})

// The box spans 5000 rows, yet only filled cells get a mark.
it('marks of a whole column what is used, and at least its first cell', () => {
  const whole = boxAt({ col: 0, row: 0 }, 1, 5000)
  expect(setBold(page([]), whole, true).bold).toEqual({ A1: true })
  expect(setBold(page([['1'], ['2']]), whole, true).bold).toEqual({ A1: true, A2: true })
})
