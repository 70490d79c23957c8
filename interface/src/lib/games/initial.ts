import type { BoardState, GameSession, SessionGame } from '@/lib/messenger/areas/games'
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

/** Nobody has joined yet, or it was called off before anybody did: nothing is dealt, and a board stands at its start. */
export const neverBegan = ({ status, result }: Pick<GameSession, 'status' | 'result'>) =>
  status === 'waiting' || (status === 'finished' && !result)
