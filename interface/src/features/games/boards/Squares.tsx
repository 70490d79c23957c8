import type { ReactNode } from 'react'
import { Pressable } from '@/ui/kit/Pressable'
import { TabStop } from '@/ui/kit/TabStop'
import css from './boards.module.css'

export type Square = {
  key: string | number
  /** As it is read out; also for whoever can't see the piece. */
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
  onPress?: () => void
}

const FRAME = 3

/** A board of eight by eight. `squares` in the order in which they are seen, from the top left. */
export function Squares({ size, squares }: { size: number; squares: Square[] }) {
  const side = (size - 2 * FRAME) / 8
  const Box = squares.some(({ onPress }) => onPress) ? TabStop : 'div'
  return (
    <Box className={css.squares} style={{ width: size, height: size, fontSize: side }}>
      {squares.map(({ key, label, tone, onPress, ...rest }) =>
        onPress ? (
          <Pressable
            key={key}
            className={css.square}
            data-tone={tone}
            accessibilityLabel={label}
            onPress={onPress}
          >
            <Content {...rest} />
          </Pressable>
        ) : (
          <span
            key={key}
            className={css.square}
            data-tone={tone}
            {...(rest.piece && { role: 'img', 'aria-label': label })}
          >
            <Content {...rest} />
          </span>
        ),
      )}
    </Box>
  )
}

const Content = ({ piece, faded, pops, target, rank, file }: Omit<Square, 'key' | 'label' | 'tone'>) => (
  <>
    {rank && <span className={css.rank}>{rank}</span>}
    {file && <span className={css.file}>{file}</span>}
    {piece && (
      <span className={`${css.piece} ${faded ? css.faded : ''} ${pops ? css.pops : ''}`}>{piece}</span>
    )}
    {target && <span className={css[target]} />}
  </>
)
