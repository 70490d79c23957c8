/*
 * Picks the board for the kind of game and hands it the state, a size and, when allowed, a way to
 * act. The kind also narrows the type of `game.state`, so each board gets its own.
 */
import { neverBegan } from '@/lib/games/initial'
import type { GameSession } from '@/lib/messenger/areas/games'
import type { GameSessionHandle } from '@/providers/messenger/game-session/use-game-session'
import { CheckersBoard } from '../boards/CheckersBoard'
import { ChessBoard } from '../boards/ChessBoard'
import { FourBoard, TttBoard } from '../boards/LineBoards'
import { DurakTable } from './DurakTable'
import { isMyTurn } from './status-line'

type Props = { game: GameSession; session: GameSessionHandle; board: number; content: number }

const WIDEST_TTT = 360

/** What is played on. */
export function Table({ game, session, board, content }: Props) {
  const { mySeat, status } = game
  // Without a handler the board is only there to look at: for watchers, off turn, and after the
  // end.
  const onMove = isMyTurn(game) ? session.move : undefined
  // Only seat 1 sees the board turned; a watcher sees it as seat 0 does.
  const flipped = mySeat === 1
  switch (game.kind) {
    case 'ttt':
      return <TttBoard state={game.state} size={Math.min(board, WIDEST_TTT)} onMove={onMove} />
    case 'four':
      return <FourBoard state={game.state} size={board} onMove={onMove} />
    case 'checkers':
      return <CheckersBoard state={game.state} size={board} flipped={flipped} onMove={onMove} />
    case 'chess':
      return <ChessBoard state={game.state} size={board} flipped={flipped} onMove={onMove} />
    case 'durak':
      // Called off before the deal.
      if (neverBegan(game)) return null
      // Durak gets its handler for the whole active game, not just on one's turn, because
      // `DurakTable` itself decides what may be pressed.
      return (
        <DurakTable
          pub={game.state}
          hand={session.hand}
          mySeat={mySeat}
          width={content}
          busy={session.busy}
          onAct={mySeat !== null && status === 'active' ? session.durak : undefined}
        />
      )
  }
}
