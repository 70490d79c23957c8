import { useEffect, useRef } from 'react'
import { useReduceMotion } from '@/theme/motion'
import { HERO_ORBIT } from './hero-orbit'
import css from './VelmoHero.module.css'
import { VelmoMark } from './VelmoMark'

const TURN = { duration: 11_000, iterations: Number.POSITIVE_INFINITY }
const { t, x, y, depth, viewBox, layerT, behind, front, color, width } = HERO_ORBIT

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

/** One of the two dots that take turns: `opacities` says when it is seen. */
function Dot({ opacities, scale }: { opacities: readonly number[]; scale: number }) {
  const still = useReduceMotion()
  const dot = useRef<HTMLSpanElement>(null)
  const moves = useRef<Animation[]>([])
  const place = (k: number) => `translate(${x[k]! * scale}px, ${y[k]! * scale}px) scale(${depth[k]})`

  // biome-ignore lint/correctness/useExhaustiveDependencies: places change with the scale alone
  useEffect(() => {
    if (still) return
    for (const old of moves.current) old.cancel()
    moves.current = [
      t.map((offset, k) => ({ offset, transform: place(k) })),
      layerT.map((offset, k) => ({ offset, opacity: opacities[k] })),
    ].map(frames => dot.current!.animate(frames, TURN))
    // Whoever turns motion off finds the dot where it was.
    return () => {
      for (const move of moves.current) move.pause()
    }
  }, [still, opacities, scale])

  return (
    <span
      ref={dot}
      className={css.dot}
      style={{ background: color, transform: place(0), opacity: opacities[0] }}
    />
  )
}

/** The mark with a small dot that circles it. */
export function VelmoHero({ size = 96 }: { size?: number }) {
  const side = 2.6 * size
  const scale = side / viewBox
  return (
    <div className={css.hero} style={{ width: side, height: side }}>
      <Arc way={HERO_ORBIT.farArc} />
      <Dot opacities={behind} scale={scale} />
      <VelmoMark size={size} />
      <Arc way={HERO_ORBIT.nearArc} />
      <Dot opacities={front} scale={scale} />
    </div>
  )
}
