/*
 * Draws a checkers position and lets a move be entered square by square. The path hook compares
 * the squares chosen so far with the legal moves and tells which may follow; a press extends the
 * path until it is a whole move, which is then applied and handed to onMove with its result. Until
 * then the state stays untouched and the jumps are only drawn.
 */
import { useMemo, useState } from 'react'
import { checkersApply, checkersMoves, checkersResult } from '@/lib/games/checkers'
import type { CheckersState, GameResult } from '@/lib/games/records'
import { haptics } from '@/lib/haptics'
import { CheckerPiece } from '../pieces/Marks'
import { type Square, Squares } from './Squares'

type Props = {
  state: CheckersState
  size: number
  /** Seen from black's side. */
  flipped?: boolean
  /** Only to look at. */
  picture?: boolean
  onMove?: (state: CheckersState, result: GameResult) => void
}

const ORDER = Array.from({ length: 64 }, (_, at) => at)
const FLIPPED = ORDER.toReversed()
/**
 * Row plus square has the same parity as row plus column, as eight squares a row are even. Square
 * 1 (b8) gives 0 + 1, which is dark; square 9 (b7) gives 1 + 9, which is light.
 */
const isDark = (square: number) => (Math.floor(square / 8) + square) % 2 === 1
const nameOf = (square: number) => 'abcdefgh'[square % 8]! + (8 - Math.floor(square / 8))
const SIGNS: Record<string, string> = { w: '⛀', W: '⛁', b: '⛂', B: '⛃' }
const nothing: number[] = []

/** What the squares chosen so far, the start first, may become. */
function usePath(state: CheckersState, on: boolean) {
  const { board } = state
  const moves = useMemo(() => (on ? checkersMoves(state) : []), [state, on])
  const [choice, choose] = useState({ path: nothing, board })
  // A path belongs to the board it was begun on; when another board arrives it counts as empty
  // without an effect to reset it.
  const path = on && choice.board === board ? choice.path : nothing
  // Legal moves that start with the chosen squares. An empty path fits them all, hence the
  // separate check for next.
  const begun = moves.filter(move => path.every((square, at) => move.path[at] === square))
  return {
    path,
    choose: (next: number[]) => choose({ path: next, board }),
    starts: moves.map(move => move.path[0]!),
    next: path.length ? begun.map(move => move.path[path.length]).filter(square => square !== undefined) : [],
    captured: path.length > 1 ? begun[0]!.captured.slice(0, path.length - 1) : nothing,
    // Same length and same last square: with a path of 12, 21 a press on 30 is whole only if a
    // move ends there, not if it jumps on.
    isWhole: (wanted: number[]) =>
      begun.some(move => move.path.length === wanted.length && move.path.at(-1) === wanted.at(-1)),
  }
}

export function CheckersBoard({ state, size, flipped = false, picture, onMove }: Props) {
  const { board, turn, last } = state
  const { path, choose, starts, next, captured, isWhole } = usePath(state, onMove !== undefined)

  const press = (square: number) => {
    if (next.includes(square)) {
      const walked = [...path, square]
      if (!isWhole(walked)) {
        haptics.select()
        return choose(walked)
      }
      choose(nothing)
      const moved = checkersApply(state, { path: walked })
      return onMove!(moved, checkersResult(moved))
    }
    // A capture that has begun must be completed.
    if (path.length > 1 || !starts.includes(square)) return
    haptics.select()
    choose(path[0] === square ? nothing : [square])
  }

  const jumping = path.length > 1
  const mover = board[path[0] ?? -1]
  const squares = (flipped ? FLIPPED : ORDER).map((at): Square => {
    const arrives = jumping && at === path.at(-1)
    // During a capture the board is still the old one, so the piece is drawn on the last chosen
    // square and its start is shown empty.
    const sign = arrives ? mover! : jumping && at === path[0] ? '.' : board[at]!
    return {
      key: at,
      label: `${nameOf(at)} ${SIGNS[sign] ?? ''}`.trim(),
      tone: path.includes(at) ? 'chosen' : last?.includes(at) ? 'last' : undefined,
      target: next.includes(at) ? 'dot' : undefined,
      piece: sign !== '.' && (
        <CheckerPiece white={arrives ? turn === 0 : 'wW'.includes(sign)} king={'WB'.includes(sign)} />
      ),
      faded: captured.includes(at),
      pops: onMove && !jumping && last?.at(-1) === at,
      unused: !isDark(at),
      onPress: onMove && isDark(at) ? () => press(at) : undefined,
    }
  })
  return <Squares size={size} squares={squares} picture={picture} />
}
