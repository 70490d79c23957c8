/*
 * Shows the boards, pieces and cards of the games together. Each board that can be played gets a
 * state and its setter as onMove, so a move replaces the whole state and draws the board again,
 * with no opponent to answer. Two boards start from fixed positions instead of a new game, and the
 * small chess board among them has no onMove.
 */
import { type ReactNode, useState } from 'react'
import { CheckersBoard } from '@/features/games/boards/CheckersBoard'
import { ChessBoard } from '@/features/games/boards/ChessBoard'
import { FourBoard, TttBoard } from '@/features/games/boards/LineBoards'
import { CardBack, CardFace } from '@/features/games/pieces/Cards'
import { HeartArt, HeartHalf, PaddleArt } from '@/features/games/pieces/Heart'
import { checkersInitial } from '@/lib/games/checkers'
import { chessInitial } from '@/lib/games/chess'
import { fourInitial } from '@/lib/games/four'
import { tttInitial } from '@/lib/games/ttt'
import { Txt } from '@/ui/kit/Txt'
import css from './panel.module.css'

export const title = 'Games: boards, pieces and cards'

/**
 * The fields have to agree with one another: the b in the FEN means that Black is to move, which
 * goes with turn 1, and last ends on f7, where the FEN has the white queen next to the black king
 * on e8.
 */
const CHECK = {
  fen: 'r1bqk1nr/pppp1Qpp/2n5/2b1p3/2B1P3/8/PPPP1PPP/RNB1K1NR b KQkq - 0 4',
  turn: 1,
  last: ['h5', 'f7'],
  check: true,
} as const
/**
 * The parts add up to 64 squares, eight to a row: 17 + 1 + 17 + 1 + 8 + 1 + 10 + 1 + 8. The w at
 * index 44 can jump the b at 35 to reach 26, then the b at 17 to reach 8. Any change to the dots
 * must keep the sum and this diagonal of steps of 9.
 */
const JUMPS = {
  board: `${'.'.repeat(17)}b${'.'.repeat(17)}b${'.'.repeat(8)}w${'.'.repeat(10)}W${'.'.repeat(8)}`,
  turn: 0,
  quiet: 0,
} as const

const Row = ({ children }: { children: ReactNode }) => (
  <div style={{ display: 'flex', flexWrap: 'wrap', gap: 16, alignItems: 'center' }}>{children}</div>
)

/** Both sides are played from here. */
export default function Games() {
  const [ttt, setTtt] = useState(tttInitial)
  const [four, setFour] = useState(fourInitial)
  const [chess, setChess] = useState(chessInitial)
  const [checkers, setCheckers] = useState(checkersInitial)
  // The type is given because JUMPS is const: inferred from it, turn and quiet could only ever be
  // 0, and the setter would refuse later states.
  const [jumps, setJumps] = useState<ReturnType<typeof checkersInitial>>({ ...JUMPS })
  // Spreading CHECK.last turns its readonly tuple into an ordinary array. Among the cards, the
  // king of hearts is the one drawn dim and the ace of spades the one with russian set.
  return (
    <div className={css.column} style={{ maxWidth: 'none' }}>
      <Row>
        <TttBoard state={ttt} size={210} onMove={setTtt} />
        <FourBoard state={four} size={245} onMove={setFour} />
      </Row>
      <Row>
        <ChessBoard state={chess} size={330} onMove={setChess} />
        <ChessBoard picture state={{ ...CHECK, last: [...CHECK.last] }} size={132} flipped />
      </Row>
      <Row>
        <CheckersBoard state={checkers} size={330} onMove={setCheckers} />
        <CheckersBoard state={jumps} size={260} onMove={setJumps} />
      </Row>
      <Row>
        {['6s', 'Th', 'Jd', 'Qc', 'Kh', 'As'].map(card => (
          <CardFace key={card} card={card} width={64} russian={card === 'As'} dim={card === 'Kh'} />
        ))}
        <CardBack width={64} />
      </Row>
      <Row>
        {(['happy', 'wink', 'sad'] as const).map(mood => (
          <HeartArt key={mood} size={80} mood={mood} />
        ))}
        <HeartHalf size={80} side="left" />
        <HeartHalf size={80} side="right" />
        <PaddleArt width={108} height={18} colors={['#2AC4F4', '#1B6EF3']} />
      </Row>
      <Txt tone="muted" variant="caption">
        The second draughts board has a capture of two jumps.
      </Txt>
    </div>
  )
}
