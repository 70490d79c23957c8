/*
 * Draws the art of heart pong: a whole heart with a face, the two halves of a broken one, and the
 * paddle. Whole and halves share the outline, the gradient and a viewBox of 100 by 90, so they can
 * take each other's place at the same size.
 */
import { useId } from 'react'
import css from './pieces.module.css'

type HeartMood = 'happy' | 'wink' | 'sad'

const OUTLINE =
  'M50 88C20 67 4 50 4 28 4 12 16 3 28 3c10 0 18 5 22 14C54 8 62 3 72 3c12 0 24 9 24 25 0 22-16 39-46 60Z'
const INK = '#5A0F2B'
/**
 * Spread onto the open strokes of the faces; without fill none the curves would be filled in.
 */
const line = { fill: 'none', stroke: INK, strokeWidth: 4, strokeLinecap: 'round' } as const

/**
 * Runs from light at the top to dark at the bottom. The caller passes the id because its fill must
 * name the same one.
 */
const Paint = ({ id }: { id: string }) => (
  <linearGradient id={id} x1="0" y1="0" x2="0" y2="1">
    <stop stopColor="#FF8DB5" />
    <stop offset="1" stopColor="#F2306E" />
  </linearGradient>
)

const Gloss = () => (
  <ellipse cx="25" cy="18" rx="11" ry="6.5" fill="#fff" opacity="0.6" transform="rotate(-34 25 18)" />
)

/**
 * The sparkle is drawn after the pupil, up and to the right of its centre, or it would be hidden.
 */
const Eye = ({ x, sparkles }: { x: number; sparkles: boolean }) => (
  <>
    <circle cx={x} cy="39" r="5.5" fill={INK} />
    {sparkles && <circle cx={x + 2} cy="37" r="2" fill="#fff" />}
  </>
)

/** The one that heart pong is about. */
export function HeartArt({ size, mood = 'happy' }: { size: number; mood?: HeartMood }) {
  // Ids count for the whole page, so each heart needs its own for its gradient.
  const id = useId()
  return (
    <svg className={css.drawing} width={size} height={0.9 * size} viewBox="0 0 100 90" aria-hidden>
      <Paint id={id} />
      <path d={OUTLINE} fill={`url(#${id})`} />
      <Gloss />
      <g fill="#FF5C93" opacity="0.8">
        <ellipse cx="23" cy="50" rx="7" ry="4.5" />
        <ellipse cx="77" cy="50" rx="7" ry="4.5" />
      </g>
      {mood === 'wink' ? <path d="M29 41q6-8 13 0" {...line} /> : <Eye x={36} sparkles={mood === 'happy'} />}
      <Eye x={64} sparkles={mood !== 'sad'} />
      <path d={mood === 'sad' ? 'M40 61q10-10 20 0' : 'M39 52q11 12 22 0'} {...line} />
    </svg>
  )
}

/**
 * Both clips follow the same jagged line from 50, 17 to 50, 90, so the halves fit together without
 * a gap. The eyes are small crosses.
 */
const halves = {
  left: { clip: 'M0 0H50V17L43 30 55 43 44 57 54 70 50 90H0Z', eye: 'M29 34l9 9M38 34l-9 9' },
  right: { clip: 'M100 0H50V17L43 30 55 43 44 57 54 70 50 90H100Z', eye: 'M63 34l9 9M72 34l-9 9' },
}

/** Of a heart that is broken. */
export function HeartHalf({ size, side }: { size: number; side: 'left' | 'right' }) {
  // Each half keeps the full size of the drawing; laid over one another, left and right make up
  // the heart.
  const id = useId()
  const { clip, eye } = halves[side]
  return (
    <svg className={css.drawing} width={size} height={0.9 * size} viewBox="0 0 100 90" aria-hidden>
      <Paint id={id} />
      <clipPath id={`${id}-half`}>
        <path d={clip} />
      </clipPath>
      <g clipPath={`url(#${id}-half)`}>
        <path d={OUTLINE} fill={`url(#${id})`} />
        {side === 'left' && <Gloss />}
        <path d={eye} {...line} />
      </g>
    </svg>
  )
}

export const PaddleArt = ({
  width,
  height,
  colors,
}: {
  width: number
  height: number
  colors: readonly [string, string]
}) => (
  <span
    className={css.paddle}
    style={{ width, height, backgroundImage: `linear-gradient(90deg, ${colors[0]}, ${colors[1]})` }}
  />
)
