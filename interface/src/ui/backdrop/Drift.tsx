import type { CSSProperties } from 'react'
import type { LoopFrames } from '@/theme/css-loop'
import styles from './Drift.module.css'
import type { Particle } from './particles'
import { useSceneLoop } from './scene-loop'

const QUARTERS = [0, 1, 2, 3, 4]
const SWAY = ['0px', 'var(--sway)', '0px', 'calc(-1 * var(--sway))', '0px']
const FLIP = [1, 0.3, 1, 0.3, 1]
const BLINK = [1, 0.3, 0.9, 0.35, 1]

const path = (part: number | string) => `calc(var(--from) + (var(--to) - var(--from)) * ${part})`

/** One rule serves all particles: their ways differ only by custom properties. */
function frames(look: (quarter: number) => { turn?: string; opacity?: number }): LoopFrames {
  return Object.fromEntries(
    QUARTERS.map(quarter => {
      const { turn = '', opacity } = look(quarter)
      return [
        `${quarter * 25}%`,
        { opacity, transform: `translate(${SWAY[quarter]}, ${path(quarter / 4)}) ${turn}` },
      ]
    }),
  )
}

const MOTIONS = {
  float: frames(() => ({})),
  tumble: frames(quarter => ({
    turn: `rotate(calc(var(--spin) * ${quarter * 90}deg)) scaleX(${FLIP[quarter]})`,
  })),
  blink: frames(quarter => ({ opacity: BLINK[quarter] })),
}

type Props = {
  particle: Particle
  motion?: keyof typeof MOTIONS
  durationMs: number
  /** Lengths: where the way starts and ends, and how far it swings to each side. */
  from: string
  to: string
  sway: string
  className?: string
  style: CSSProperties
}

/** Something small that falls or rises through the whole scene, and has already begun when it is first seen. */
export function Drift({
  particle: { x, phase, sway: turn },
  motion = 'float',
  durationMs,
  from,
  to,
  sway,
  className = '',
  style,
}: Props) {
  const loop = useSceneLoop(MOTIONS[motion], durationMs)
  const own = { '--from': from, '--to': to, '--sway': sway, '--spin': turn > 0.5 ? 1 : -1 } as CSSProperties
  const pose = loop
    ? { ...loop, animationDelay: `${-Math.round(phase * durationMs)}ms` }
    : { transform: `translateY(${path(phase)})` }
  return (
    <div className={`${styles.drift} ${className}`} style={{ ...own, left: `${x}%`, ...pose, ...style }} />
  )
}
