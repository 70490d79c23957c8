/*
 * Draws a chess piece from a letter: the small letter picks the shape and the case picks the side.
 * Later parts cover earlier ones, so the king's cross goes beneath the outline, and the foot that
 * all pieces share comes last.
 */
import { memo } from 'react'
import css from './pieces.module.css'

/** By the piece's small letter: its outline, and the light lines inside. */
const shapes: Record<string, { outline: string; details?: string }> = {
  p: {
    outline: 'M50 20a13 13 0 0 1 9 22l7 5-6 6c0 11 5 18 12 24H28c7-6 12-13 12-24l-6-6 7-5a13 13 0 0 1 9-22Z',
  },
  r: {
    outline: 'M27 18h11v9h7v-9h10v9h7v-9h11v20l-8 8v21l8 10H27l8-10V46l-8-8Z',
    details: 'M35 46h30M35 67h30',
  },
  n: {
    outline:
      'M33 77c0-16 14-20 14-32-6 5-13 6-17 11-4 4-12 0-9-8 4-10 10-16 16-23l2-12 9 7c18 1 28 22 26 57Z',
    details: 'M57 29c8 9 10 24 8 38M40 32v1',
  },
  b: {
    outline:
      'M50 10a5 5 0 0 1 3.5 8.5C67 30 70 44 60 55l5 5-5 5c0 5 5 8 9 12H31c4-4 9-7 9-12l-5-5 5-5c-10-11-7-25 6.5-36.5A5 5 0 0 1 50 10Z',
    details: 'M50 30v15M43 37h14M40 55h20',
  },
  q: {
    outline: 'M17 33l14 18 3-27 12 23 4-28 4 28 12-23 3 27 14-18-11 33-3 11H31l-3-11Z',
    details: 'M30 64h40',
  },
  k: {
    outline:
      'M50 27c8 0 10 8 6 14 10-10 29-6 27 8-1 9-9 14-13 18l-2 10H32l-2-10c-4-4-12-9-13-18-2-14 17-18 27-8-4-6-2-14 6-14Z',
    details: 'M31 66h38M50 41v17',
  },
}

/**
 * Pairs each x with the height at the same index. The balls sit two units above the points of the
 * queen's crown: the point at 34, 24 carries the ball at 34, 22.
 */
const queensBalls = [17, 34, 50, 66, 83].map((x, at) => ({ x, y: [31, 22, 17, 22, 31][at]! }))

/** `piece`: its letter, upper case for white. */
export const ChessPiece = memo(function ChessPiece({ size, piece }: { size?: number; piece: string }) {
  // Lowering N gives n, which differs from the piece, so it is white; n stays n and is black.
  const kind = piece.toLowerCase()
  // A letter outside p, r, n, b, q and k has no shape and throws here.
  const { outline, details } = shapes[kind]!
  return (
    <svg
      className={`${css.drawing} ${css.chess} ${piece === kind ? css.black : ''}`}
      style={size ? { width: size } : undefined}
      viewBox="9 4 82 88"
      aria-hidden
    >
      {kind === 'k' && <path className={css.cross} d="M50 8v19M42 15h16" />}
      <path d={outline} />
      {details && <path className={css.details} d={details} />}
      {kind === 'q' && queensBalls.map(({ x, y }) => <circle key={x} cx={x} cy={y} r="5.5" />)}
      <rect x="23" y="77" width="54" height="12" rx="5" />
    </svg>
  )
})
