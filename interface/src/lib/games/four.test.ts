/*
 * Draws boards as rows of signs and checks dropping, lines, results and the bot on them. Cells are
 * numbered from the top left, seven to a row, so the bottom row is 35 to 41.
 */
import { describe, expect, it } from 'vitest'
import { fourBot, fourDropRow, fourInitial, fourLine, fourMove, fourResult } from './four'
import type { FourState } from './records'

/**
 * Rows are the lowest ones; padding on the left fills the empty rows above. 'x' is seat 0 and 'o'
 * seat 1.
 */
const board = (rows: string[], turn: 0 | 1 = 0): FourState => ({
  cells: [...rows.join('').padStart(42, '.')].map(sign => (sign === 'x' ? 0 : sign === 'o' ? 1 : null)),
  turn,
})

/** A full board without a line. */
const PAIRED = Array.from({ length: 6 }, (_, row) => (row % 2 ? 'ooxxoox' : 'xxooxxo'))

/**
 * `reduce` also passes the index and the array, so a third parameter on `fourMove` would receive
 * the index.
 */
const play = (...columns: number[]) => columns.reduce(fourMove, fourInitial())

describe('four in a row', () => {
  it('drops discs until a column is full', () => {
    expect([fourDropRow(fourInitial(), 3), fourDropRow(play(3), 3)]).toEqual([5, 4])
    const full = play(3, 3, 3, 3, 3, 3)
    expect([fourDropRow(full, 3), full.last, full.turn]).toEqual([-1, 3, 0])
    // Full, beyond either edge, and between two columns; the next line tries a move after a win.
    for (const column of [3, 7, -1, 0.5]) expect(() => fourMove(full, column)).toThrow(/^bad move$/)
    expect(() => fourMove(play(0, 1, 0, 1, 0, 1, 0), 5)).toThrow(/^bad move$/)
  })

  // Cells 33 to 36 in the last case are consecutive numbers but lie on two rows.
  it.each([
    ['to the right', ['..xxxx.'], [37, 38, 39, 40]],
    ['downwards', ['x......', 'x......', 'x......', 'x......'], [14, 21, 28, 35]],
    ['down and right', ['x......', '.x.....', '..x....', '...x...'], [14, 22, 30, 38]],
    ['down and left', ['......x', '.....x.', '....x..', '...x...'], [20, 26, 32, 38]],
    ['the upper one of two', ['......x', '......x', '......x', '..xxxxx'], [20, 27, 34, 41]],
    ['not around the edge', ['.....xx', 'xx.....'], null],
  ])('finds a line %s', (_, rows, line) => {
    expect(fourLine(board(rows))).toEqual(line)
    expect(fourResult(board(rows))).toBe(line && 'a')
  })

  it('is a draw when the board is full', () => {
    expect(fourResult(board(PAIRED))).toBe('draw')
  })

  it.each([
    ['wins rather than blocks', ['xxx.ooo'], [3]],
    ['blocks', ['xxx....'], [3]],
    ['keeps to the middle', [], [2, 3, 4]],
    ['takes of three columns any', PAIRED.map(row => `.${row.slice(1, 5)}..`), [0, 5, 6]],
    ['has no column left', Array(6).fill('xoxoxox'), [undefined]],
  ])('the opponent %s', (_, rows, columns) => {
    // Many draws make every column that the bot may choose appear.
    const chosen = new Set(Array.from({ length: 200 }, () => fourBot(board(rows, 1))))
    expect([...chosen].sort()).toEqual(columns)
  })
})
