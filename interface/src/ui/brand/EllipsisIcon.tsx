/*
 * Draws three dots that rise and fall one after another in an endless CSS loop. The dots share one
 * cycle length and differ in their start alone, so they stay in step; under reduced motion, or
 * with `looping` off, they rest low.
 */
import { pct, useCssLoop } from '@/theme/css-loop'
import { useReduceMotion } from '@/theme/motion'
import type { MovingIconProps } from './moving-icon'

const CYCLE_MS = 1100
const WAIT_MS = 150
const HALF_MS = 400

const low = { opacity: 0.4, transform: 'none' }
const high = { opacity: 1, transform: 'translateY(-3.5px)' }

function Dot({ place, side, moves }: { place: number; side: number; moves: boolean }) {
  const start = place * WAIT_MS
  const at = (ms: number) => pct((start + ms) / CYCLE_MS)
  // The dot at place 1 rises from 150 ms, peaks at 550 and rests from 950. The last one lands at
  // 300 + 800 = 1100 ms, exactly `CYCLE_MS`; longer waits would push its keyframes past 100%.
  const frames = { '0%': low, [at(0)]: low, [at(HALF_MS)]: high, [at(2 * HALF_MS)]: low, '100%': low }
  const loop = useCssLoop(moves ? frames : null, CYCLE_MS, 'cubic-bezier(0.45, 0, 0.55, 1)')
  return (
    <span
      style={{ ...low, width: side, height: side, borderRadius: '50%', background: 'currentColor', ...loop }}
    />
  )
}

/** Three dots that run as a wave. */
export function EllipsisIcon({ size = 24, color, looping = true }: MovingIconProps) {
  const still = useReduceMotion()
  // At size 24 a dot is 2 px and the gap 7 - 2 = 5, so the row takes 16 px.
  const side = Math.max(2, Math.round(size / 12))
  const gap = Math.round(size / 3.4) - side
  return (
    <span
      style={{
        display: 'inline-flex',
        placeContent: 'center',
        placeItems: 'center',
        gap,
        width: size,
        height: size,
        color,
      }}
      aria-hidden
    >
      {[0, 1, 2].map(place => (
        <Dot key={place} place={place} side={side} moves={looping && !still} />
      ))}
    </span>
  )
}
