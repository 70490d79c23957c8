import { type ReactNode, useEffect, useRef } from 'react'
import { reduceMotion } from '@/theme/motion'

/** How far a move has come at a moment of its time: 0 is rest, 1 the height. Both run from 0 to 1. */
type Course = (moment: number) => number

/** What a part looks like on the way; its transform is in units of the 24-unit drawing. */
export type Pose = (way: number) => { transform?: string; opacity?: number }

type Layer = { drawing: ReactNode; pose?: Pose }

export type MovingIconProps = {
  size?: number
  color?: string
  /** Turning it on plays the move once. */
  looping?: boolean
}

const rise = (moment: number) => 1 - (1 - moment) ** 2
const swing = (moment: number) => (moment < 0.5 ? 2 * moment ** 2 : 1 - 2 * (1 - moment) ** 2)

/** Up, and back to rest. */
export const pulse: Course = moment => (moment < 0.5 ? rise(2 * moment) : 1 - swing(2 * moment - 1))

/** Up for good, a little too far at first. */
export const spin: Course = moment => {
  const left = 1 - moment
  return 1 - left ** 2 * (2.6 * left - 1.6)
}

/** The value at `at` of a line through points at the given stops. */
export function between(at: number, stops: readonly number[], values: readonly number[]): number {
  const next = Math.max(
    1,
    stops.findIndex((stop, i) => stop >= at || i === stops.length - 1),
  )
  const [from, to] = [stops[next - 1]!, stops[next]!]
  const [start, end] = [values[next - 1]!, values[next]!]
  return start + ((at - from) / (to - from)) * (end - start)
}

/** Rest, the height, and the end. */
export const HALF = [0, 0.5, 1]

const STEPS = 40

const framesOf = (pose: Pose, course: Course): Keyframe[] =>
  Array.from({ length: STEPS + 1 }, (_, step) => pose(course(step / STEPS)))

export type Move = {
  course: Course
  ms: number
  layers: readonly Layer[]
  /** Moves the whole drawing, in pixels of the page. */
  whole?: Pose
}

/** A line drawing in a 24-unit box that can make one move. */
export function MovingIcon({
  move: { course, ms, layers, whole },
  size = 24,
  color = 'currentColor',
  looping = false,
}: MovingIconProps & { move: Move }) {
  const svg = useRef<SVGSVGElement>(null)
  useEffect(() => {
    if (!looping || reduceMotion.get()) return
    const parts = [svg.current!, ...svg.current!.children]
    const running = [whole, ...layers.map(({ pose }) => pose)].flatMap((pose, i) =>
      pose ? [parts[i]!.animate(framesOf(pose, course), ms)] : [],
    )
    return () => {
      for (const animation of running) animation.cancel()
    }
  }, [looping, course, ms, layers, whole])
  return (
    <svg
      ref={svg}
      width={size}
      height={size}
      viewBox="0 0 24 24"
      fill="none"
      stroke={color}
      strokeWidth={2}
      strokeLinecap="round"
      strokeLinejoin="round"
      style={{ display: 'block', flex: 'none', overflow: 'visible', ...whole?.(0) }}
      aria-hidden
    >
      {layers.map(({ drawing, pose }, i) => (
        <g key={i} style={{ transformOrigin: '12px 12px', ...pose?.(0) }}>
          {drawing}
        </g>
      ))}
    </svg>
  )
}
