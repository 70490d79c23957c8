/*
 * Plays four in a row on a flat list of 42 cells, top row first, null for empty. Moves are checked
 * in `fourMove` and carried out by `drop`, which the bot also uses to try out discs without
 * altering the state.
 */
import type { FourState, GameResult, Seat } from './records'
import { other, winnerOf } from './seats'

export const FOUR_COLS = 7
export const FOUR_ROWS = 6

const CENTRE_FIRST = [3, 2, 4, 1, 5, 0, 6]
/** Right, down, down and right, down and left: rows, then columns. */
const DIRECTIONS = [
  [0, 1],
  [1, 0],
  [1, 1],
  [1, -1],
] as const

export const fourInitial = (): FourState => ({ cells: Array(FOUR_COLS * FOUR_ROWS).fill(null), turn: 0 })

/** Where a disc comes to lie; -1 when the column is full. */
export function fourDropRow({ cells }: FourState, column: number): number {
  let row = FOUR_ROWS - 1
  // A fractional column reads undefined, never null, so it ends at -1 like a full one.
  while (row >= 0 && cells[row * FOUR_COLS + column] !== null) row--
  return row
}

export function fourLine({ cells }: FourState): number[] | null {
  for (const [start, holder] of cells.entries()) {
    if (holder === null) continue
    const row = Math.floor(start / FOUR_COLS)
    const column = start % FOUR_COLS
    // Four directions suffice, since the opposite ones would find the same lines from their other
    // end.
    for (const [down, right] of DIRECTIONS) {
      const lastColumn = column + 3 * right
      // Keeps a line from running round the edge: from column 5 to the right it would end in
      // column 8.
      if (row + 3 * down >= FOUR_ROWS || lastColumn < 0 || lastColumn >= FOUR_COLS) continue
      const line = [0, 1, 2, 3].map(step => start + step * (down * FOUR_COLS + right))
      if (line.every(cell => cells[cell] === holder)) return line
    }
  }
  return null
}

export function fourResult(state: FourState): GameResult {
  // The line is sought before the full board, so a last disc that completes four wins.
  const line = fourLine(state)
  if (line) return winnerOf(state.cells[line[0]!]!)
  return state.cells.includes(null) ? null : 'draw'
}

export const fourCanMove = (state: FourState, column: number): boolean =>
  column >= 0 && column < FOUR_COLS && fourDropRow(state, column) >= 0 && fourResult(state) === null

/**
 * The column must have room. A row of -1 gives a negative index, which `with` counts from the end,
 * and a bottom disc would be replaced.
 */
function drop(state: FourState, column: number, seat: Seat): FourState {
  const last = fourDropRow(state, column) * FOUR_COLS + column
  return { cells: state.cells.with(last, seat), turn: other(seat), last }
}

export function fourMove(state: FourState, column: number): FourState {
  if (!fourCanMove(state, column)) throw new Error('bad move')
  return drop(state, column, state.turn)
}

export function fourBot(state: FourState): number | undefined {
  const open = CENTRE_FIRST.filter(column => fourDropRow(state, column) >= 0)
  const wins = (seat: Seat) => open.find(column => fourLine(drop(state, column, seat)))
  const calm = open.slice(0, 3)
  // Wins first, then blocks, then picks at random among the three open columns nearest the front
  // of `CENTRE_FIRST`. `??` is needed as column 0 is a valid answer. A full board gives undefined.
  return wins(state.turn) ?? wins(other(state.turn)) ?? calm[Math.floor(Math.random() * calm.length)]
}
