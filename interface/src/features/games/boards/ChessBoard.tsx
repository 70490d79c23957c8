/*
 * Draws a chess position and turns two presses into a move: the first chooses a piece, the second
 * one of its targets. The choice is kept together with its position, and the targets are derived
 * from it. A finished move goes to onMove with its result, and the parent has to pass the new
 * state back for the board to change.
 */
import { useMemo, useState } from 'react'
import { chessMove, chessPieces, chessResult, chessTargets } from '@/lib/games/chess'
import type { ChessState, GameResult } from '@/lib/games/records'
import { haptics } from '@/lib/haptics'
import { ChessPiece } from '../pieces/ChessPiece'
import { type Square, Squares } from './Squares'

type Props = {
  state: ChessState
  size: number
  /** Seen from black's side. */
  flipped?: boolean
  /** Only to look at. */
  picture?: boolean
  onMove?: (state: ChessState, result: GameResult) => void
}

const FILES = 'abcdefgh'
/**
 * Index 0 is a8, 7 is h8 and 63 is h1, which is the order seen from white's side.
 */
const NAMES = Array.from({ length: 64 }, (_, at) => FILES[at % 8]! + (8 - Math.floor(at / 8)))
const FLIPPED = NAMES.toReversed()
const SIGNS: Record<string, string> = {
  K: '♔',
  Q: '♕',
  R: '♖',
  B: '♗',
  N: '♘',
  P: '♙',
  k: '♚',
  q: '♛',
  r: '♜',
  b: '♝',
  n: '♞',
  p: '♟',
}
/** Narrower squares have no room for letters. */
const LETTERED = 26

const isWhite = (piece: string) => piece === piece.toUpperCase()

export function ChessBoard({ state, size, flipped = false, picture, onMove }: Props) {
  const { fen, turn, last, check } = state
  const pieces = useMemo(() => chessPieces({ fen, turn }), [fen, turn])
  const [choice, choose] = useState<{ square: string; fen: string } | null>(null)
  // Whatever was chosen on another position counts no more.
  const chosen = onMove && choice?.fen === fen ? choice.square : null
  const targets = useMemo(() => (chosen ? chessTargets({ fen, turn }, chosen) : []), [fen, turn, chosen])

  const press = (square: string) => {
    const piece = pieces[square]
    // Targets are tested before ownership, as the square of a capture holds a piece that isn't the
    // mover's.
    if (chosen && targets.includes(square)) {
      const next = chessMove(state, chosen, square)
      choose(null)
      return onMove!(next, chessResult(next))
    }
    const isMine = piece && isWhite(piece) === (turn === 0)
    // A press on an empty or foreign square, on the chosen piece again or on a piece that can't
    // move clears the choice.
    if (!isMine || square === chosen || !chessTargets(state, square).length) return choose(null)
    haptics.select()
    choose({ square, fen })
  }

  const toneOf = (square: string): Square['tone'] => {
    // Check wins over the other tones, so the king stays marked even while chosen.
    if (check && pieces[square] === (turn === 0 ? 'K' : 'k')) return 'check'
    if (square === chosen) return 'chosen'
    return last?.includes(square) ? 'last' : undefined
  }
  // Letters need more than 208 px: a board of 240 has them, one of 132 doesn't.
  const lettered = size / 8 > LETTERED
  // Here at is the place as seen, not the square, so ranks stay on the left and files at the
  // bottom when the board is flipped.
  const squares = (flipped ? FLIPPED : NAMES).map((name, at): Square => {
    const piece = pieces[name]
    return {
      key: name,
      label: piece ? `${name} ${SIGNS[piece]}` : name,
      tone: toneOf(name),
      target: targets.includes(name) ? (piece ? 'ring' : 'dot') : undefined,
      piece: piece && <ChessPiece key={piece} piece={piece} />,
      pops: onMove && last?.[1] === name,
      rank: lettered && at % 8 === 0 ? name[1] : undefined,
      file: lettered && at >= 56 ? name[0] : undefined,
      onPress: onMove && (() => press(name)),
    }
  })
  return <Squares size={size} squares={squares} picture={picture} />
}
