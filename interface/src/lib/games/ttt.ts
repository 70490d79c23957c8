/*
 * Holds the rules of tic-tac-toe and a simple opponent. tttMove asks tttCanMove, which needs
 * tttResult, which looks for a line through tttLine. States are not changed in place: a move
 * returns a new one.
 */
import type { GameResult, Seat, TttState } from './records'
import { other, winnerOf } from './seats'

const CENTRE = 4
const CORNERS = [0, 2, 6, 8]

/** Rows, columns, diagonals: of two lines on one board the first counts. */
export const TTT_LINES = [
  [0, 1, 2],
  [3, 4, 5],
  [6, 7, 8],
  [0, 3, 6],
  [1, 4, 7],
  [2, 5, 8],
  [0, 4, 8],
  [2, 4, 6],
] as const

export const tttInitial = (): TttState => ({ cells: Array(9).fill(null), turn: 0 })

export function tttLine({ cells }: TttState): number[] | null {
  const line = TTT_LINES.find(
    ([a, b, c]) => cells[a] !== null && cells[a] === cells[b] && cells[a] === cells[c],
  )
  return line ? [...line] : null
}

export function tttResult(state: TttState): GameResult {
  const line = tttLine(state)
  if (line) return winnerOf(state.cells[line[0]!]!)
  return state.cells.includes(null) ? null : 'draw'
}

/**
 * An index off the board or a fraction reads undefined, which is not null, so it is refused
 * without a range check.
 */
export const tttCanMove = (state: TttState, cell: number): boolean =>
  state.cells[cell] === null && tttResult(state) === null

export function tttMove(state: TttState, cell: number): TttState {
  if (!tttCanMove(state, cell)) throw new Error('bad move')
  return { cells: state.cells.with(cell, state.turn), turn: other(state.turn), last: cell }
}

/**
 * Expects a board without a line, since wins would otherwise accept the first free cell. The steps
 * are joined by ?? because cell 0 is a valid answer. On "xx..o...." seat 1 can't win, so it takes
 * 2, where seat 0 would.
 */
export function tttBot(state: TttState): number | undefined {
  const free = state.cells.flatMap((holder, cell) => (holder === null ? [cell] : []))
  const wins = (seat: Seat) => free.find(cell => tttLine({ ...state, cells: state.cells.with(cell, seat) }))
  return (
    wins(state.turn) ??
    wins(other(state.turn)) ??
    free.find(cell => cell === CENTRE) ??
    free.find(cell => CORNERS.includes(cell)) ??
    free[0]
  )
}
