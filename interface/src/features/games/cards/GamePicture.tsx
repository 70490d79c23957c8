/*
 * Picks the board for the kind of game and draws it without onMove, so it can't be played. The
 * memo skips rendering while the same game object is passed in. Durak has no board, so its trump
 * and the first pairs on the table stand for it.
 */
import { memo } from 'react'
import { neverBegan } from '@/lib/games/initial'
import type { DurakPublic } from '@/lib/games/records'
import type { GameSession } from '@/lib/messenger/areas/games'
import { CheckersBoard } from '../boards/CheckersBoard'
import { ChessBoard } from '../boards/ChessBoard'
import { FourBoard, TttBoard } from '../boards/LineBoards'
import { CardBack, CardFace, useRussianCards } from '../pieces/Cards'
import css from './cards.module.css'
import { PICTURE_HEIGHT } from './places'

const SIZE = PICTURE_HEIGHT.chess
const TRUMP = 40
const CARD = 36

/** The board as it stands, for a chat: nothing on it can be pressed. */
export const GamePicture = memo(function GamePicture({ game }: { game: GameSession }) {
  // Seat 1 sees the board from its own side, but only once the game has begun; onlookers see it
  // from seat 0's.
  const flipped = !neverBegan(game) && game.mySeat === 1
  switch (game.kind) {
    case 'ttt':
      // 0.9 of 132 is 118.8, just within the 119 reserved for this picture.
      return <TttBoard picture state={game.state} size={0.9 * SIZE} />
    case 'four':
      return <FourBoard picture state={game.state} size={1.25 * SIZE} />
    case 'checkers':
      return <CheckersBoard picture state={game.state} size={SIZE} flipped={flipped} />
    case 'chess':
      return <ChessBoard picture state={game.state} size={SIZE} flipped={flipped} />
    case 'durak':
      return <DurakPicture open={neverBegan(game) ? null : game.state} />
  }
})

/** Before the deal there is nothing to see but backs. */
function DurakPicture({ open }: { open: DurakPublic | null }) {
  const russian = useRussianCards()
  // A hook must run on every render, so this return comes after it.
  if (!open) return [0, 1, 2].map(each => <CardBack key={each} width={TRUMP} />)
  return (
    <>
      <CardFace card={open.trump} width={TRUMP} russian={russian} />
      {open.table.slice(0, 3).map(({ a, d }) => (
        <span key={a} className={css.pair}>
          <CardFace card={a} width={CARD} russian={russian} />
          {d && <CardFace card={d} width={CARD} russian={russian} />}
        </span>
      ))}
      {!open.table.length && <CardBack width={TRUMP} />}
    </>
  )
}
