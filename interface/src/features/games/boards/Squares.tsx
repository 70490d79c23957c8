import type { ReactNode } from 'react'
import css from './boards.module.css'
import { boardElement, Cell } from './Cell'

export type Square = {
  key: string | number
  /** As it is read out, with its piece. */
  label: string
  tone?: 'last' | 'chosen' | 'check'
  /** What the next press could do here. */
  target?: 'dot' | 'ring'
  piece?: ReactNode
  faded?: boolean
  pops?: boolean
  /** In the corners. */
  rank?: string
  file?: string
  /** Nothing ever stands here. */
  unused?: boolean
  onPress?: () => void
}

type Props = {
  size: number
  /** In the order in which they are seen, from the top left. */
  squares: Square[]
  picture?: boolean
}

const FRAME = 3

/** A board of eight by eight. */
export function Squares({ size, squares, picture }: Props) {
  const Board = boardElement(picture)
  // Squares of broken pixels have ragged edges.
  const side = Math.round((size - 2 * FRAME) / 8)
  const whole = 8 * side + 2 * FRAME
  return (
    <Board
      className={css.squares}
      style={{ width: whole, height: whole, fontSize: side }}
      data-contrast="colours"
    >
      {squares.map(({ key, label, tone, unused, onPress, ...rest }) => (
        <Cell
          key={key}
          picture={picture || unused}
          className={css.square}
          label={label}
          mark={tone}
          onPress={onPress}
        >
          <Content {...rest} />
        </Cell>
      ))}
    </Board>
  )
}

type ContentProps = Pick<Square, 'piece' | 'faded' | 'pops' | 'target' | 'rank' | 'file'>

const Content = ({ piece, faded, pops, target, rank, file }: ContentProps) => (
  <>
    {rank && <span className={css.rank}>{rank}</span>}
    {file && <span className={css.file}>{file}</span>}
    {piece && (
      <span className={`${css.piece} ${faded ? css.faded : ''} ${pops ? css.pops : ''}`}>{piece}</span>
    )}
    {target && <span className={css[target]} />}
  </>
)
