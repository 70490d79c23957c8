import { type CSSProperties, useEffect, useState } from 'react'
import { later } from '@/lib/timers'
import { useCssLoop } from '@/theme/css-loop'
import { useReduceMotion } from '@/theme/motion'
import { HERO_ORBIT } from '@/ui/brand/hero-orbit'
import { layerFrames, wayFrames } from '@/ui/brand/orbit-frames'
import { VelmoMark } from '@/ui/brand/VelmoMark'
import css from './LockOrbit.module.css'

const DRIFT_MS = 16_000
/** The longest way back to where the dot drifts. */
const BACK_MS = 420
const { viewBox, behind, front, color, width } = HERO_ORBIT

/** Drawn once more in red, which shows for a moment after a wrong code. */
const Arc = ({ way, red }: { way: string; red: boolean }) => (
  <svg className={css.arc} viewBox={`0 0 ${viewBox} ${viewBox}`} aria-hidden>
    <g
      transform={`rotate(-20 ${viewBox / 2} ${viewBox / 2})`}
      fill="none"
      strokeWidth={1.25 * width}
      strokeLinecap="round"
    >
      <path d={way} stroke={color} />
      {red && <path className={css.flash} d={way} />}
    </g>
  </svg>
)

type DotProps = { side: 'behind' | 'front'; scale: number; drifts: boolean; from: number }

function Dot({ side, scale, drifts, from }: DotProps) {
  const circling = useCssLoop(drifts ? wayFrames(scale) : null, DRIFT_MS)
  const hiding = useCssLoop(drifts ? layerFrames(side === 'front' ? front : behind) : null, DRIFT_MS)
  const animationDelay = `${-from * DRIFT_MS}ms`
  return (
    <span className={css.dot} style={circling && { ...circling, animationDelay }}>
      <span
        className={css[side]}
        style={{ background: color, ...(hiding && { ...hiding, animationDelay }) }}
      />
    </span>
  )
}

/** How far the dot has drifted, as a part of a turn. The loop itself runs without us. */
function useDrift(drifts: boolean): number {
  const [{ from, since }, set] = useState<{ from: number; since: number | null }>({ from: 0.33, since: null })
  if (drifts !== (since !== null)) {
    const now = performance.now()
    set(since === null ? { from, since: now } : { from: (from + (now - since) / DRIFT_MS) % 1, since: null })
  }
  return from
}

/** True some time after `value` became true, so that one move ends before the next begins. */
function useSettled(value: boolean): boolean {
  const [settled, settle] = useState(value)
  if (settled && !value) settle(false)
  useEffect(() => {
    if (value) return later(BACK_MS, () => settle(true))
  }, [value])
  return settled && value
}

type Props = {
  size: number
  filled: number
  total: number
  /** Rises by one at every wrong code. */
  errors: number
  mood: 'idle' | 'success'
}

/** The mark with its dot, which moves on with every digit and once around when the code was right. */
export function LockOrbit({ size, filled, total, errors, mood }: Props) {
  const still = useReduceMotion()
  const idle = useSettled(mood === 'idle' && filled === 0)
  const drifts = idle && !still
  const drift = useDrift(drifts)
  const scale = (2.6 * size) / viewBox
  const dot = { scale, drifts, from: drift }
  const turns = mood === 'success' && !still ? 1 : 0
  const place = {
    '--size': `${size}px`,
    '--unit': `${scale}px`,
    '--drift': drift,
    '--progress': (filled / Math.max(1, total)) * 0.5 + turns,
  } as CSSProperties
  return (
    <div
      className={css.orbit}
      style={place}
      data-mood={mood}
      data-idle={idle || undefined}
      data-back={(errors > 0 && filled === 0) || undefined}
      aria-hidden
    >
      <div key={errors} className={`${css.square} ${errors ? css.shaking : ''}`}>
        <span className={css.glow} />
        <Arc way={HERO_ORBIT.farArc} red={errors > 0} />
        <Dot side="behind" {...dot} />
        <span className={css.mark}>
          <VelmoMark size={size} />
        </span>
        <Arc way={HERO_ORBIT.nearArc} red={errors > 0} />
        <Dot side="front" {...dot} />
      </div>
    </div>
  )
}
