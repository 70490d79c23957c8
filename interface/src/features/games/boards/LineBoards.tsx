/*
 * Draws the two games that are won with a line. Both boards work alike: a press computes the next
 * state from the one passed in and gives it to onMove with its result, keeping nothing themselves.
 * In tic-tac-toe each cell is a button; in the other a whole column is one, because a move names
 * only the column.
 */
import { FOUR_COLS, FOUR_ROWS, fourCanMove, fourLine, fourMove, fourResult } from '@/lib/games/four'
import type { FourState, GameResult, Seat, TttState } from '@/lib/games/records'
import { tttCanMove, tttLine, tttMove, tttResult } from '@/lib/games/ttt'
import { CrossMark, Disc, RingMark } from '../pieces/Marks'
import css from './boards.module.css'
import { boardElement, Cell } from './Cell'

type Props<State> = {
  state: State
  size: number
  /** Only to look at. */
  picture?: boolean
  onMove?: (state: State, result: GameResult) => void
}

/**
 * Seat 0 is a valid holder, so the test is against null and not for falsiness; undefined counts as
 * empty too.
 */
const signOf = (holder: Seat | null | undefined) => (holder == null ? '' : [' ✕', ' ◯'][holder])

export function TttBoard({ state, size, picture, onMove }: Props<TttState>) {
  const line = tttLine(state)
  const Board = boardElement(picture)
  const side = size / 3
  const play = (cell: number) => {
    const next = tttMove(state, cell)
    onMove?.(next, tttResult(next))
  }
  return (
    <Board className={css.ttt} style={{ width: size, height: size }} data-contrast="colours">
      {state.cells.map((holder, cell) => {
        // An empty cell also gets RingMark here, but nothing is drawn for it, as the holder is
        // checked again below.
        const Mark = holder === 0 ? CrossMark : RingMark
        return (
          <Cell
            // biome-ignore lint/suspicious/noArrayIndexKey: cells stay where they are
            key={cell}
            className={css.cell}
            picture={picture}
            mark={line?.includes(cell) ? 'won' : undefined}
            label={`${cell + 1}${signOf(holder)}`}
            onPress={onMove && tttCanMove(state, cell) ? () => play(cell) : undefined}
          >
            {holder !== null && (
              <span className={onMove && state.last === cell ? css.pops : undefined}>
                <Mark size={0.62 * side} />
              </span>
            )}
          </Cell>
        )
      })}
    </Board>
  )
}

const COLUMNS = Array.from({ length: FOUR_COLS }, (_, column) => column)
const ROWS = Array.from({ length: FOUR_ROWS }, (_, row) => row)

/** `size` wide; its cells are square. */
export function FourBoard({ state, size, picture, onMove }: Props<FourState>) {
  const line = fourLine(state)
  const Board = boardElement(picture)
  // The height follows from this side and the number of rows, so only the width is given by the
  // caller.
  const side = size / FOUR_COLS
  // A column gets this as its handler only if there is an onMove and the move is allowed, so full
  // or finished boards aren't left to fail here.
  const play = (column: number) => {
    const next = fourMove(state, column)
    onMove?.(next, fourResult(next))
  }
  return (
    <Board
      className={css.four}
      style={{ width: size, height: FOUR_ROWS * side, fontSize: side }}
      data-contrast="colours"
    >
      {COLUMNS.map(column => (
        <Cell
          key={column}
          className={css.column}
          picture={picture}
          label={`${column + 1}${ROWS.map(row => signOf(state.cells[row * FOUR_COLS + column])).join('')}`}
          onPress={onMove && fourCanMove(state, column) ? () => play(column) : undefined}
        >
          {ROWS.map(row => {
            // Cells lie row by row from the top: row 1, column 2 is at FOUR_COLS + 2.
            const at = row * FOUR_COLS + column
            const holder = state.cells[at]!
            // Lower discs fall for longer: with a side of 40, row 0 takes 276 ms and row 5 takes
            // 356 ms. Only the last one played drops, and only on a board that can be played.
            return (
              <span key={row} className={css.hole}>
                {holder !== null && (
                  <span
                    className={`${css.fallen} ${onMove && state.last === at ? css.drops : ''}`}
                    data-won={line?.includes(at) || undefined}
                    style={{ '--rows': row + 1, '--drop-ms': `${260 + 0.4 * (row + 1) * side}ms` } as never}
                  >
                    <Disc seat={holder} />
                  </span>
                )}
              </span>
            )
          })}
        </Cell>
      ))}
    </Board>
  )
}
