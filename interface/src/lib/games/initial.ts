import type { BoardState, SessionGame } from '@/lib/messenger/areas/games'
import { checkersInitial } from './checkers'
import { chessInitial } from './chess'
import { fourInitial } from './four'
import { tttInitial } from './ttt'

const starts: { [Kind in SessionGame]?: () => BoardState } = {
  ttt: tttInitial,
  four: fourInitial,
  checkers: checkersInitial,
  chess: chessInitial,
}

/** None for durak, which is dealt elsewhere. */
export const initialState = (kind: SessionGame): BoardState | undefined => starts[kind]?.()
