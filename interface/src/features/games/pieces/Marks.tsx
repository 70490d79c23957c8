/*
 * Draws the pieces of the simpler boards. Cross and ring are one SVG mark that differs by seat,
 * while discs and checkers are plain spans that the stylesheet paints by their data attributes.
 */
import { useId } from 'react'
import type { Seat } from '@/lib/games/records'
import css from './pieces.module.css'

/** Seat 0 blue, seat 1 from orange to pink. */
const SEAT_COLORS = [
  ['#4FC3FF', '#1B6EF3'],
  ['#FFB27A', '#F2306E'],
] as const

/** Its id is the drawing's own: a page may show dozens. */
const SeatGradient = ({ id, seat }: { id: string; seat: Seat }) => (
  <linearGradient id={id} x1="0" y1="0" x2="100" y2="100" gradientUnits="userSpaceOnUse">
    <stop stopColor={SEAT_COLORS[seat][0]} />
    <stop offset="1" stopColor={SEAT_COLORS[seat][1]} />
  </linearGradient>
)

/**
 * Seat 0 gets the cross, seat 1 the ring. The gradient is laid over the full 100 units, not over
 * each shape's own box. With half its stroke the ring reaches 36 + 8.5 = 44.5 from the middle, so
 * it stays inside the view.
 */
function Mark({ size, seat }: { size: number; seat: Seat }) {
  const id = useId()
  const stroke = { fill: 'none', stroke: `url(#${id})`, strokeWidth: 17, strokeLinecap: 'round' } as const
  return (
    <svg className={css.drawing} width={size} height={size} viewBox="0 0 100 100" aria-hidden>
      <SeatGradient id={id} seat={seat} />
      {seat === 0 ? (
        <path d="M16 16 84 84M84 16 16 84" {...stroke} />
      ) : (
        <circle cx="50" cy="50" r="36" {...stroke} />
      )}
    </svg>
  )
}

export const CrossMark = ({ size }: { size: number }) => <Mark size={size} seat={0} />
export const RingMark = ({ size }: { size: number }) => <Mark size={size} seat={1} />

/**
 * Text size follows the width, so lengths in em scale with the piece. Without a size no inline
 * style is set.
 */
const sized = (size?: number) => (size ? { width: size, fontSize: size } : undefined)

/** As wide as `size`, or as its place, whose text size is then its own. */
export const Disc = ({ size, seat }: { size?: number; seat: Seat }) => (
  <span className={css.disc} data-seat={seat} style={sized(size)} />
)

type CheckerProps = { size?: number; white: boolean; king?: boolean }

/**
 * False becomes undefined, which drops the attribute; data-white="false" would still match a
 * selector for its presence.
 */
export const CheckerPiece = ({ size, white, king }: CheckerProps) => (
  <span className={css.checker} data-white={white || undefined} style={sized(size)}>
    {king && (
      <svg className={css.crown} viewBox="0 0 24 24" aria-hidden>
        <path d="M3 7.5 7.5 12 12 5l4.5 7L21 7.5 19 19H5Z" strokeLinejoin="round" />
      </svg>
    )}
  </span>
)
