/*
 * Pins down how formulas are rewritten as text: brought to their stored form, shifted when rows or
 * columns come or go, and remapped cell by cell. Spacing, quoted text and references to other
 * pages have to survive.
 */
import { expect, it } from 'vitest'
import { normalizeFormula, remapRefs, shiftFormula } from './rewrite'

// Text that doesn't start with "=" is no formula and stays as it is.
it.each([
  ['=СУММ(A1;A2)', '=SUM(A1,A2)'],
  ['=сумм (a1:$b2; "a;b1 сумм(")', '=SUM(A1:$B2, "a;b1 сумм(")'],
  ['=foo.bar(1)+log10 (2)', '=FOO.BAR(1)+LOG10(2)'],
  ["='Лист1 (2)'!a1+лист2!b1", "='Лист1 (2)'!A1+лист2!B1"],
  ['=a$1+Ab1', '=a$1+Ab1'],
  ['=1e5+ "open;', '=1e5+ "open;'],
  ['a1;b1', 'a1;b1'],
])('keeps %s as %s', (typed, stored) => expect(normalizeFormula(typed)).toBe(stored))

// `at` counts from 0, so 4 means row 5: removing it turns C5 into #REF!, while removing row 6
// leaves C5 alone.
it.each([
  ['=SUM(A1:B2)', 'row', 0, 1, '=SUM(A2:B3)'],
  ['=SUM(A1:B2)', 'row', 0, -1, '=SUM(#REF!:B1)'],
  ['=SUM(#REF!:B1)', 'row', 0, 1, '=SUM(#REF!:B2)'],
  ['=$A$1+A1 + C$3', 'col', 1, 2, '=$A$1+A1 + E$3'],
  ['=C5', 'row', 4, -1, '=#REF!'],
  ['=C5', 'row', 5, -1, '=C5'],
  ['=a1+b$2', 'row', 0, 1, '=A2+B$3'],
  ['="A1"&A1', 'row', 0, 1, '="A1"&A2'],
  ["='План Q1'!B2+Лист2!A1:A10+A1", 'row', 0, 1, "='План Q1'!B2+Лист2!A1:A10+A2"],
  ["='План Q1'!B2 : $B$3+LOG10(A1)", 'row', 0, 1, "='План Q1'!B2 : $B$3+LOG10(A2)"],
  ['=1E5+A1B+Q1.x', 'row', 0, 1, '=1E5+A1B+Q1.x'],
  ['A1', 'row', 0, 1, 'A1'],
] as const)('%s after a change of %ss at %i by %i is %s', (formula, axis, at, delta, moved) => {
  expect(shiftFormula(formula, axis, at, delta)).toBe(moved)
})

it('tells which parts of a reference are fixed', () => {
  const seen: unknown[] = []
  // Fixed parts are only reported; the callback decides, and here it moves them too.
  const moved = remapRefs('=A1+$B2+C$3+$D$4', (col, row, colFixed, rowFixed) => {
    seen.push([col, row, colFixed, rowFixed])
    return { col: col + 1, row: row + 1 }
  })
  expect(moved).toBe('=B2+$C3+D$4+$E$5')
  expect(seen).toEqual([
    [0, 0, false, false],
    [1, 1, true, false],
    [2, 2, false, true],
    [3, 3, true, true],
  ])
})
