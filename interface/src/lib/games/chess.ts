/*
 * Wraps chess.js so that a game is a plain record holding a FEN string. Each question builds a
 * fresh engine from that string, and a move returns a new record. Earlier positions are thus
 * unknown to the engine, and a threefold repetition doesn't end the game.
 */
import { Chess, type Square } from 'chess.js'
import type { ChessState, GameResult } from './records'
import { other, winnerOf } from './seats'

export const CHESS_START = 'rnbqkbnr/pppppppp/8/8/8/8/PPPPPPPP/RNBQKBNR w KQkq - 0 1'

export const chessInitial = (): ChessState => ({ fen: CHESS_START, turn: 0 })

function engineAt({ fen }: ChessState): Chess {
  // The engine would take a missing position for the starting one.
  if (!fen) throw new Error('no position')
  return new Chess(fen)
}

/**
 * Gives an empty list for an empty square or a piece of the side not to move.
 */
const movesFrom = (state: ChessState, from: string) =>
  engineAt(state).moves({ square: from as Square, verbose: true })

/** Names a promotion's square once for each piece that the pawn may become. */
export const chessTargets = (state: ChessState, from: string): string[] =>
  movesFrom(state, from).map(move => move.to)

export const chessIsPromotion = (state: ChessState, from: string, to: string): boolean =>
  movesFrom(state, from).some(move => move.to === to && move.isPromotion())

/**
 * An illegal move makes the engine throw. `promotion` may be passed for ordinary moves too, where
 * it has no effect.
 */
export function chessMove(state: ChessState, from: string, to: string, promotion = 'q'): ChessState {
  const engine = engineAt(state)
  engine.move({ from, to, promotion })
  return { fen: engine.fen(), turn: other(state.turn), last: [from, to], check: engine.isCheck() }
}

export function chessResult(state: ChessState): GameResult {
  const engine = engineAt(state)
  // Mate is tested before the draw because both can hold when the count of quiet moves reaches
  // 100. The side to move is the one mated, so `turn` must match the FEN.
  if (engine.isCheckmate()) return winnerOf(other(state.turn))
  return engine.isDraw() ? 'draw' : null
}

/** Letters of the pieces, upper case for white, by the names of their squares. */
export function chessPieces({ fen }: ChessState): Record<string, string> {
  const pieces: Record<string, string> = {}
  // Ranks come from 8 down to 1, and digits skip empty files: '4R1k1' as first rank gives R on e8
  // and k on g8.
  for (const [row, rank] of fen.split(' ', 1)[0]!.split('/').entries()) {
    let file = 0
    for (const sign of rank) {
      if (sign >= '1' && sign <= '8') file += Number(sign)
      else pieces['abcdefgh'[file++] + String(8 - row)] = sign
    }
  }
  return pieces
}

/**
 * Needs a position with a legal move. No promotion piece is returned, so `chessMove` falls back on
 * the queen.
 */
export function chessBot(state: ChessState): [from: string, to: string] {
  const moves = engineAt(state).moves({ verbose: true })
  const captures = moves.filter(move => move.captured)
  const choice = captures.length ? captures : moves
  const { from, to } = choice[Math.floor(Math.random() * choice.length)]!
  return [from, to]
}
