/*
 * Turns a game state received as unknown data into a typed one, or null. readGameState looks up
 * the reader for the kind among the table's own keys, so an inherited name such as "toString"
 * finds none, and runs it only on a plain object. The readers check the fields that the game
 * depends on and build a new object from the known ones, which drops extra top-level keys. A bad
 * required field rejects the whole state; a bad optional one is left out or replaced by a neutral
 * value.
 */
import { Chess } from 'chess.js'
import type { GameStates, SessionGame } from '@/lib/messenger/areas/games'
import { isPlain, listOf, type Plain } from '@/lib/messenger/untrusted'
import type { Card, ChessState, DurakPair, GameResult, Seat } from './records'

const isSeat = (value: unknown): value is Seat => value === 0 || value === 1
/**
 * Both ends are included, so callers pass the highest index, not the length. NaN, fractions and
 * numeric strings fail.
 */
const isWhole = (value: unknown, most: number): value is number =>
  Number.isInteger(value) && (value as number) >= 0 && (value as number) <= most
const isCard = (value: unknown): value is Card =>
  typeof value === 'string' && /^[6789TJQKA][scdh]$/.test(value)
const isSquare = (value: unknown): value is string => typeof value === 'string' && /^[a-h][1-8]$/.test(value)
const isOneOf = <T>(all: readonly T[], value: unknown): value is T => all.includes(value as T)

/** Tic-tac-toe and four in a row. */
function grid({ cells, turn, last }: Plain, size: number) {
  const known = listOf(cells)
  if (known.length !== size || !known.every(cell => cell === null || isSeat(cell)) || !isSeat(turn))
    return null
  // A last cell of 0 is kept, because the spread hangs on the boolean from isWhole and not on the
  // number; spreading false adds no key.
  return { cells: known as (Seat | null)[], turn, ...(isWhole(last, size - 1) && { last }) }
}

const LONGEST_PATH = 20
const MOST_PIECES = 12

/** Pieces on light squares or by the dozen could keep the rules busy for ever. */
function isCheckersBoard(board: unknown): board is string {
  if (typeof board !== 'string' || !/^[wWbB.]{64}$/.test(board)) return false
  // With eight columns, row plus index has the same parity as row plus column. Index 1 gives 0 + 1
  // and index 8 gives 1 + 8, both odd and dark; index 9 gives 10 and must be empty.
  const onDark = [...board].every((piece, at) => piece === '.' || (Math.floor(at / 8) + at) % 2 === 1)
  // Splitting at a letter yields one part more than there are pieces. Lower case first makes kings
  // count with the men, so twelve of a side pass and thirteen fail.
  return onDark && ['w', 'b'].every(side => board.toLowerCase().split(side).length - 1 <= MOST_PIECES)
}

/** Whether the engine can go on from there: it fails where a king could be taken. */
function isPosition(fen: unknown, turn: Seat): fen is string {
  if (typeof fen !== 'string' || !fen || fen.length > 100) return false
  try {
    // The constructor throws on a FEN it can't accept, which the catch turns into a plain refusal.
    const engine = new Chess(fen)
    const mover = engine.turn()
    // The king of the side that is not to move: if the mover already attacks it, it could be taken
    // at once.
    const [king] = engine.findPiece({ type: 'k', color: mover === 'w' ? 'b' : 'w' })
    return mover === 'wb'[turn] && king !== undefined && !engine.isAttacked(king, mover)
  } catch {
    return false
  }
}

const readers: { [Kind in SessionGame]: (raw: Plain) => GameStates[Kind] | null } = {
  ttt: raw => grid(raw, 9),
  four: raw => grid(raw, 42),
  checkers({ board, turn, quiet, last }) {
    if (!isCheckersBoard(board) || !isSeat(turn) || !isWhole(quiet, 1000)) return null
    const path = listOf(last)
    // An empty path counts as unknown, so last is left out while the board is still accepted.
    const known = path.length > 0 && path.length <= LONGEST_PATH && path.every(square => isWhole(square, 63))
    return { board, turn, quiet, ...(known && { last: path as number[] }) }
  },
  chess({ fen, turn, last, check }) {
    if (!isSeat(turn) || !isPosition(fen, turn)) return null
    const squares = listOf(last)
    const known = squares.length === 2 && squares.every(isSquare)
    return { fen, turn, check: check === true, ...(known && { last: squares as ChessState['last'] }) }
  },
  durak({ trump, deckCount, handCounts, table, attacker, phase, discard, result, said }) {
    const counts = listOf(handCounts)
    const pairs = listOf(table)
    const isPair = (pair: unknown) => isPlain(pair) && isCard(pair.a) && (pair.d === null || isCard(pair.d))
    const sound =
      counts.length === 2 &&
      counts.every(count => isWhole(count, 36)) &&
      pairs.length <= 6 &&
      pairs.every(isPair)
    if (!sound || !isCard(trump) || !isWhole(deckCount, 36) || !isSeat(attacker) || !isWhole(discard, 36))
      return null
    // An unknown phase rejects the state, whereas an unknown result or said below merely becomes
    // null.
    if (!isOneOf(['attack', 'defend', 'take'] as const, phase)) return null
    return {
      trump,
      deckCount,
      handCounts: counts as [number, number],
      table: pairs as DurakPair[],
      attacker,
      phase,
      discard,
      result: isOneOf<GameResult>(['a', 'b', 'draw'], result) ? result : null,
      said: isOneOf(['take', 'done'] as const, said) ? said : null,
    }
  },
}

/** What another player's page has sent: null where the rules or a board would fail on it. */
export const readGameState = <Kind extends SessionGame>(kind: Kind, raw: unknown): GameStates[Kind] | null =>
  Object.hasOwn(readers, kind) && isPlain(raw) ? readers[kind](raw) : null
