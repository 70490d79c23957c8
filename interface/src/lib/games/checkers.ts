/*
 * Works out moves on a board kept as a string of 64 characters, row 0 first. `checkersMoves` is
 * the centre: it lifts each piece of the side to move, has `captures` follow its jumps recursively
 * through `jumpsFrom`, and turns to `quietMoves` if nobody can jump. Applying a move, judging the
 * game and the bot's choice start from that list, so a rule changed there reaches them as well.
 * Seat 0 advances towards row 0, seat 1 towards row 7.
 */
import type { CheckersState, GameResult, Seat } from './records'
import { other, winnerOf } from './seats'

export type CheckersMove = {
  /** The start, then every square on which the piece lands. */
  path: number[]
  captured: number[]
  promotes: boolean
}

/** A place to land after a jump, and whether a king stands there. */
type Landing = { square: number; king: boolean }

type Jump = { victim: number; landings: Landing[] }

const QUIET_LIMIT = 30
const EMPTY = '.'
const DIRECTIONS = [-9, -7, 7, 9]
const SIDES = [
  { pieces: 'wW', king: 'W', forward: [-9, -7], farRow: 0 },
  { pieces: 'bB', king: 'B', forward: [7, 9], farRow: 7 },
] as const

export const checkersInitial = (): CheckersState => ({
  board: [
    '.b.b.b.b',
    'b.b.b.b.',
    '.b.b.b.b',
    '........',
    '........',
    'w.w.w.w.',
    '.w.w.w.w',
    'w.w.w.w.',
  ].join(''),
  turn: 0,
  quiet: 0,
})

const rowOf = (square: number) => Math.floor(square / 8)

/** The next square that way; -1 beyond the edge. */
function step(square: number, direction: number): number {
  // A diagonal step changes the column by exactly one, which exposes a wrap round the edge: 39 + 9
  // = 48 would go from column 7 to column 0, so it gives -1.
  const next = square + direction
  return next >= 0 && next < 64 && Math.abs((next % 8) - (square % 8)) === 1 ? next : -1
}

/** The empty squares that follow one another that way. */
function emptyRun(board: string, from: number, direction: number): number[] {
  const run: number[] = []
  // Beyond the edge `at` is -1 and `board[-1]` is undefined, which ends the loop too.
  for (let at = step(from, direction); board[at] === EMPTY; at = step(at, direction)) run.push(at)
  return run
}

/** On `board` the moving piece is lifted; what it has captured still stands and can't be passed. */
function jumpsFrom(board: string, turn: Seat, { square, king }: Landing, captured: number[]): Jump[] {
  return DIRECTIONS.flatMap(direction => {
    // A king first glides to the last empty square before an obstacle. From 56 in direction -7
    // with an enemy on 35, it approaches to 42 and may land on 28, 21, 14 or 7 if they are empty.
    const approach = king ? (emptyRun(board, square, direction).at(-1) ?? square) : square
    const victim = step(approach, direction)
    if (victim < 0 || !SIDES[other(turn)].pieces.includes(board[victim]!) || captured.includes(victim))
      return []
    const behind = emptyRun(board, victim, direction).slice(0, king ? undefined : 1)
    if (!behind.length) return []
    // A man that lands on the far row goes on as a king within the same capture.
    const landings = behind.map(at => ({ square: at, king: king || rowOf(at) === SIDES[turn].farRow }))
    return [{ victim, landings }]
  })
}

function captures(board: string, turn: Seat, from: Landing, sofar: CheckersMove): CheckersMove[] {
  const jumps = jumpsFrom(board, turn, from, sofar.captured)
  // The chain ends here. Without a first capture there is no move to report. The recursion is
  // finite because no victim can be taken twice.
  if (!jumps.length) return sofar.captured.length ? [sofar] : []
  return jumps.flatMap(({ victim, landings }) => {
    const captured = [...sofar.captured, victim]
    // If some landings allow another jump, those that don't are dropped, since a capture must be
    // finished.
    const goingOn = landings.filter(landing => jumpsFrom(board, turn, landing, captured).length)
    return (goingOn.length ? goingOn : landings).flatMap(landing =>
      captures(board, turn, landing, {
        path: [...sofar.path, landing.square],
        captured,
        promotes: sofar.promotes || landing.king !== from.king,
      }),
    )
  })
}

function quietMoves(board: string, turn: Seat, { square, king }: Landing): CheckersMove[] {
  const { forward, farRow } = SIDES[turn]
  const targets = king
    ? DIRECTIONS.flatMap(direction => emptyRun(board, square, direction))
    : forward.map(direction => step(square, direction)).filter(at => board[at] === EMPTY)
  return targets.map(at => ({ path: [square, at], captured: [], promotes: !king && rowOf(at) === farRow }))
}

/** Who can capture must, and to the end; any of the captures will do. */
export function checkersMoves({ board, turn }: CheckersState): CheckersMove[] {
  const { pieces, king } = SIDES[turn]
  const own = [...board].flatMap((piece, square) =>
    pieces.includes(piece) ? [{ square, king: piece === king }] : [],
  )
  const jumping = own.flatMap(piece => {
    // With its start emptied, the piece may cross or land on that square again during a long
    // capture.
    const lifted = board.slice(0, piece.square) + EMPTY + board.slice(piece.square + 1)
    return captures(lifted, turn, piece, { path: [piece.square], captured: [], promotes: false })
  })
  return jumping.length ? jumping : own.flatMap(piece => quietMoves(board, turn, piece))
}

export function checkersApply(state: CheckersState, { path }: Pick<CheckersMove, 'path'>): CheckersState {
  // The move found here, not the caller's object, supplies the captures and the promotion.
  const move = checkersMoves(state).find(
    legal => legal.path.length === path.length && legal.path.every((square, index) => square === path[index]),
  )
  if (!move) throw new Error('bad move')
  const board = [...state.board]
  const [start, end] = [move.path[0]!, move.path.at(-1)!]
  const piece = board[start]!
  const { king } = SIDES[state.turn]
  // Clear before placing: a capture can end on the square where it began.
  for (const square of [start, ...move.captured]) board[square] = EMPTY
  board[end] = move.promotes ? king : piece
  // `quiet` counts successive king moves without capture by both seats together; a man's move,
  // even a promoting one, resets it.
  return {
    board: board.join(''),
    turn: other(state.turn),
    quiet: piece === king && !move.captured.length ? state.quiet + 1 : 0,
    last: move.path,
  }
}

export function checkersResult(state: CheckersState): GameResult {
  // The draw comes first, even if the side to move is stuck; otherwise a side without moves loses.
  if (state.quiet >= QUIET_LIMIT) return 'draw'
  return checkersMoves(state).length ? null : winnerOf(other(state.turn))
}

/**
 * Picks at random among the moves that capture most, which is among all moves when none captures.
 * The position must offer at least one move.
 */
export function checkersBot(state: CheckersState): CheckersMove {
  const moves = checkersMoves(state)
  const most = Math.max(...moves.map(move => move.captured.length))
  const best = moves.filter(move => move.captured.length === most)
  return best[Math.floor(Math.random() * best.length)]!
}
