/*
 * Pins down how cell addresses are written and read, and how the size of a page follows from its
 * keys.
 */
import { expect, it } from 'vitest'
import { addr, colIndex, colName, extent, parseAddr } from './cells'

it.each([
  [0, 'A'],
  [25, 'Z'],
  [26, 'AA'],
  [701, 'ZZ'],
  [702, 'AAA'],
  [18277, 'ZZZ'],
])('column %i is %s', (index, name) => {
  expect([colName(index), colIndex(name), colIndex(name.toLowerCase())]).toEqual([name, index, index])
})

// BC is 2 * 26 + 3 = 55 counted from 1, hence column 54.
it.each([
  ['a1', { col: 0, row: 0 }],
  ['$BC$12', { col: 54, row: 11 }],
  ['ZZZ9999999', { col: 18277, row: 9999998 }],
  ['AAAA1', null],
  ['A12345678', null],
  ['A1B', null],
  ['1A', null],
])('reads the address %s', (text, position) => {
  expect(parseAddr(text)).toEqual(position)
  if (position) expect(addr(position.col, position.row)).toBe(text.toUpperCase().replaceAll('$', ''))
})

// D1 widens the page though its text is empty; "12" and "E" lack a letter or a digit and count for
// nothing.
it('measures a page by its keys', () => {
  expect(extent({ cells: { B3: 'x', D1: '', A12: 'y', '12': 'z', E: 'z' } })).toEqual({ rows: 12, cols: 4 })
  expect(extent({ cells: {} })).toEqual({ rows: 0, cols: 0 })
})
