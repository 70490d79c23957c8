/*
 * Checks the chess rules from outside, through positions written as FEN. Counting whole move
 * sequences covers targets, promotions and moves together, as one missing or surplus move shifts
 * the total. The other tests pin down refusals, results, the reading of pieces and the bot's
 * liking for captures.
 */
import { describe, expect, it } from 'vitest'
import {
  CHESS_START,
  chessBot,
  chessInitial,
  chessIsPromotion,
  chessMove,
  chessPieces,
  chessResult,
  chessTargets,
} from './chess'
import type { ChessState } from './records'

/**
 * The side to move is read from the FEN, so `turn` and `fen` agree, as `chessResult` requires.
 */
const at = (fen: string): ChessState => ({ fen, turn: fen.includes(' w ') ? 0 : 1 })

/**
 * Walks the whole tree and counts its leaves. The set is needed because `chessTargets` repeats a
 * promotion square per piece; the inner loop then plays each of the four pieces once. From the
 * start, 20 moves by 20 replies give 400.
 */
function sequences(state: ChessState, depth: number): number {
  if (!depth) return 1
  let count = 0
  for (const from of Object.keys(chessPieces(state)))
    for (const to of new Set(chessTargets(state, from)))
      for (const piece of chessIsPromotion(state, from, to) ? 'qrbn' : 'q')
        count += sequences(chessMove(state, from, to, piece), depth - 1)
  return count
}

describe('chess', () => {
  // The counts are common knowledge among writers of chess engines.
  it.each([
    ['the start', CHESS_START, 2, 400],
    ['castling and pins', 'r3k2r/p1ppqpb1/bn2pnp1/3PN3/1p2P3/2N2Q1p/PPPBBPPP/R3K2R w KQkq - 0 1', 2, 2039],
    ['capturing in passing', '8/2p5/3p4/KP5r/1R3p1k/8/4P1P1/8 w - - 0 1', 3, 2812],
    ['promotions', 'n1n5/PPPk4/8/8/8/8/4Kppp/5N1N b - - 0 1', 2, 496],
  ])('counts the move sequences from %s', (_, fen, depth, count) => {
    expect(sequences(at(fen), depth)).toBe(count)
  })

  it('moves, and refuses what is not allowed', () => {
    const start = chessInitial()
    const moved = chessMove(start, 'e2', 'e4')
    expect(moved).toEqual({
      fen: 'rnbqkbnr/pppppppp/8/8/4P3/8/PPPP1PPP/RNBQKBNR b KQkq - 0 1',
      turn: 1,
      last: ['e2', 'e4'],
      check: false,
    })
    // After white's move neither a white pawn nor an empty square has targets.
    expect([chessTargets(moved, 'd2'), chessTargets(moved, 'd5')]).toEqual([[], []])
    expect(() => chessMove(start, 'e2', 'e5')).toThrow()
    for (const fen of [undefined, '', 'no position', '8/8/8/8/8/8/8/8 w - - 0 1'])
      expect(() => chessResult({ fen, turn: 0 } as ChessState)).toThrow()
  })

  it('makes a queen when no other piece is chosen', () => {
    const state = at('7k/P7/8/8/8/8/8/K7 w - - 0 1')
    // The new queen on a8 also checks the king on h8 along the open rank.
    expect(chessPieces(chessMove(state, 'a7', 'a8')).a8).toBe('Q')
    expect(chessMove(state, 'a7', 'a8').check).toBe(true)
    expect(chessPieces(chessMove(state, 'a7', 'a8', 'n')).a8).toBe('N')
    expect([chessIsPromotion(state, 'a7', 'a8'), chessIsPromotion(state, 'a1', 'a2')]).toEqual([true, false])
  })

  // Mate has to win over the draw by a hundred quiet half-moves, while 99 of them leave the game
  // open.
  it.each([
    ['mate by white', '4R1k1/5ppp/8/8/8/8/8/4K3 b - - 0 1', 'a'],
    ['mate by black', '4k3/8/8/8/8/8/5PPP/4r1K1 w - - 0 1', 'b'],
    ['mate on the hundredth quiet move', '4R1k1/5ppp/8/8/8/8/8/4K3 b - - 100 90', 'a'],
    ['stalemate', '7k/5Q2/6K1/8/8/8/8/8 b - - 0 1', 'draw'],
    ['bare kings', '7k/8/8/8/8/8/8/K7 w - - 0 1', 'draw'],
    ['a hundred quiet moves', '7k/8/8/8/8/8/8/KR6 w - - 100 90', 'draw'],
    ['an open game', '7k/8/8/8/8/8/8/KR6 w - - 99 90', null],
  ])('%s', (_, fen, result) => expect(chessResult(at(fen))).toBe(result))

  // The knights go out and back three times. A state carries one position and no history, so the
  // repetition can't be noticed.
  it('goes on when a position comes back a third time', () => {
    const there = ['g1f3', 'g8f6', 'f3g1', 'f6g8']
    const moves = [...there, ...there, ...there]
    const end = moves.reduce(
      (state, move) => chessMove(state, move.slice(0, 2), move.slice(2)),
      chessInitial(),
    )
    expect(chessResult(end)).toBeNull()
  })

  it('reads the pieces of the start', () => {
    const pieces = chessPieces(chessInitial())
    expect(Object.keys(pieces)).toHaveLength(32)
    expect([pieces.e1, pieces.e8, pieces.d1, pieces.a7]).toEqual(['K', 'k', 'Q', 'p'])
  })

  it('the opponent captures when it can', () => {
    const state = at('rnbqkbnr/ppp1pppp/8/3p4/4P3/8/PPPP1PPP/RNBQKBNR w KQkq - 0 2')
    // The choice is random, so it is repeated; e4 takes d5 is the one capture here.
    for (let game = 0; game < 10; game++) expect(chessBot(state)).toEqual(['e4', 'd5'])
  })
})
