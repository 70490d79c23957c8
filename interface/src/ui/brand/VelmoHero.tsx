/*
 * Draws the mark with a dot that seems to pass behind it and then in front. Two dots run the same
 * orbit in step, one placed before the mark and one after it, and their opacities swap where the
 * orbit changes sides. `useTurn` turns the reduced-motion setting into a run number and a play
 * state, which decide whether the loops start, pause or begin again.
 */
import { useState } from 'react'
import { useCssLoop } from '@/theme/css-loop'
import { useReduceMotion } from '@/theme/motion'
import { HERO_ORBIT } from './hero-orbit'
import { layerFrames, placeOnOrbit, wayFrames } from './orbit-frames'
import css from './VelmoHero.module.css'
import { VelmoMark } from './VelmoMark'

const TURN_MS = 11_000
const { viewBox, behind, front, color, width } = HERO_ORBIT

const Arc = ({ way }: { way: string }) => (
  <svg className={css.layer} viewBox={`0 0 ${viewBox} ${viewBox}`} aria-hidden>
    <path
      d={way}
      transform={`rotate(-20 ${viewBox / 2} ${viewBox / 2})`}
      fill="none"
      stroke={color}
      strokeWidth={width}
      strokeLinecap="round"
    />
  </svg>
)

/** Starts anew whenever motion is turned on; whoever turns it off finds the dot where it was. */
function useTurn() {
  const still = useReduceMotion()
  const [{ count, wasStill }, setTurn] = useState({ count: still ? 0 : 1, wasStill: still })
  // Set during render, so React renders again at once with the new state; storing `still` in
  // `wasStill` ends the repetition.
  if (still !== wasStill) setTurn({ count: still ? count : count + 1, wasStill: still })
  return { count, state: still ? 'paused' : undefined }
}

type DotProps = { opacities: readonly number[]; scale: number; moves: boolean; state?: string }

/** One of the two dots that take turns: `opacities` says when it is seen. */
function Dot({ opacities, scale, moves, state }: DotProps) {
  // Without frames the dot stands at sample 0, the start of the orbit.
  const circling = useCssLoop(moves ? wayFrames(scale) : null, TURN_MS)
  const hiding = useCssLoop(moves ? layerFrames(opacities) : null, TURN_MS)
  // Both spans get the same play state, so place and opacity halt together.
  const animationPlayState = state
  return (
    <span className={css.dot} style={{ ...placeOnOrbit(0, scale), ...circling, animationPlayState }}>
      <span style={{ background: color, opacity: opacities[0], ...hiding, animationPlayState }} />
    </span>
  )
}

/** The mark with a small dot that circles it. */
export function VelmoHero({ size = 96 }: { size?: number }) {
  const side = 2.6 * size
  const { count, state } = useTurn()
  // At size 96 the box is 249.6 px and one orbit unit 1.04 px. A count of 0 means motion has been
  // off since mounting.
  const dot = { scale: side / viewBox, moves: count > 0, state }
  // A new count remounts the whole tree, which restarts both loops from the same moment.
  return (
    <div key={count} className={css.hero} style={{ width: side, height: side }}>
      <Arc way={HERO_ORBIT.farArc} />
      <Dot opacities={behind} {...dot} />
      <VelmoMark size={size} />
      <Arc way={HERO_ORBIT.nearArc} />
      <Dot opacities={front} {...dot} />
    </div>
  )
}
