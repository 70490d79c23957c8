/*
 * Works out the places and keyframes of the moving sky once, when the module loads. Tables give
 * places and times; `along` makes a function of progress from corner points, a pose function makes
 * opacity and transform from progress, and `run` samples the poses as percentages of a whole loop.
 * Progress goes from 0 to 1 and leaves out the waits.
 */
import { type LoopFrames, pct } from '@/theme/css-loop'

export type Loop = { frames: LoopFrames; durationMs: number; easing?: string }

type Pose = { opacity: number; transform: string }

/** Waits, runs through its poses, and waits again. `poses` are named by how much of the run is over. */
function run(
  delay: number,
  duration: number,
  pause: number,
  poseAt: (part: number) => Pose,
  parts: number[],
) {
  // The waits belong to the loop and return in each round. A delay of 400, a run of 1100 and a
  // pause of 3800 make 5300 ms, with the run between about 7.5% and 28.3%.
  const durationMs = delay + duration + pause
  const stops = parts.map(part => [pct((delay + part * duration) / durationMs), poseAt(part)])
  // The outer stops hold the first and last pose during the waits. `parts` may leave out 0 or 1
  // only where there is no wait on that side, or the movement would stretch into it.
  return { durationMs, frames: { '0%': poseAt(0), ...Object.fromEntries(stops), '100%': poseAt(1) } }
}

/** A value that goes straight from one point to the next. */
function along(...points: [part: number, value: number][]) {
  return (part: number) => {
    // Finds the point that ends the stretch; at part 0 that is index 0, raised to 1 so that one
    // stands before it. Points must ascend and span 0 to 1: a part beyond the last gives -1 and
    // would land in the first stretch.
    const next = Math.max(
      1,
      points.findIndex(([at]) => at >= part),
    )
    const [[from, a], [to, b]] = [points[next - 1]!, points[next]!]
    // For `shine(0.5)`, between [0.2, 1] and [0.7, 0.8], this is 1 + (-0.2 * 0.3) / 0.5 = 0.88.
    return a + ((b - a) * (part - from)) / (to - from)
  }
}

export const drifting: Loop = {
  frames: {
    '0%': { transform: 'none' },
    '50%': { transform: 'translateY(-18px)' },
    '100%': { transform: 'none' },
  },
  durationMs: 44_000,
  easing: 'ease-in-out',
}

export const glow: Loop = {
  frames: { '0%': { opacity: 0.15 }, '50%': { opacity: 0.55 }, '100%': { opacity: 0.15 } },
  durationMs: 5200,
  easing: 'ease-in-out',
}

/** Where it stands, as parts of the screen; its size in pixels; how long it waits and how long it takes. */
type Star = [x: number, y: number, radius: number, delay: number, duration: number]

const STARS: Star[] = [
  [0.08, 0.32, 3, 0, 1400],
  [0.22, 0.58, 2, 600, 1800],
  [0.35, 0.41, 2.5, 1100, 1500],
  [0.5, 0.7, 3, 300, 2000],
  [0.64, 0.36, 2, 900, 1600],
  [0.78, 0.52, 3.5, 200, 1900],
  [0.9, 0.27, 2, 1300, 1400],
  [0.14, 0.82, 2.5, 700, 1700],
  [0.42, 0.9, 2, 1500, 2100],
  [0.7, 0.86, 3, 400, 1500],
  [0.92, 0.72, 2.5, 1000, 1800],
  [0.56, 0.5, 2, 1700, 1600],
  [0.28, 0.24, 2, 500, 2200],
  [0.84, 0.95, 2, 1200, 1700],
]

const twinkle = along([0, 0.15], [0.5, 1], [1, 0.15])
const twinkling = (part: number) => ({ opacity: twinkle(part), transform: `scale(${twinkle(part)})` })

/**
 * The duration in the table is one way, so it is doubled: 600 and 1800 give a loop of 4200 ms,
 * brightest at 2400.
 */
export const stars = STARS.map(([x, y, radius, delay, duration]) => ({
  x,
  y,
  radius,
  loop: { ...run(delay, 2 * duration, 0, twinkling, [0, 0.5]), easing: 'ease-in-out' } satisfies Loop,
}))

const fall = along([0, 0], [0.15, 1], [0.8, 1], [1, 0])

/**
 * Goes from 110cqw to -40cqw, so in from the right and out to the left. `translate` stands before
 * `rotate`, or the path would be turned as well.
 */
const falling = (part: number) => ({
  opacity: fall(part),
  transform: `translate(${110 - 150 * part}cqw, ${32 * part}cqh) rotate(-28deg)`,
})

/**
 * The parts repeat the corners of `fall`; one left out would be lost, as CSS only blends between
 * the stops it gets.
 */
export const shootingStars = [
  { y: 0.12, delay: 400, pause: 3800 },
  { y: 0.4, delay: 2600, pause: 4600 },
  { y: 0.62, delay: 5200, pause: 4200 },
].map(({ y, delay, pause }) => ({
  y,
  loop: run(delay, 1100, pause, falling, [0, 0.15, 0.8, 1]) satisfies Loop,
}))

const swelling = (side: 1 | -1) => (part: number) => {
  // 0 at both ends and 1 in the middle; a quarter of the way gives 0.5.
  const full = 1 - Math.abs(1 - 2 * part)
  return {
    opacity: 0.25 + 0.35 * full,
    transform: `translateX(${side * (80 * full - 40)}px) scale(${0.9 + 0.25 * full})`,
  }
}

/** Sizes as parts of the screen's width, `y` of its height. */
export const nebulae = [
  {
    color: 'rgba(181,124,255,0.35)',
    x: 0.15,
    y: 0.18,
    width: 0.7,
    loop: run(0, 9000, 0, swelling(1), [0.5]),
  },
  {
    color: 'rgba(255,92,190,0.25)',
    x: 0.85,
    y: 0.55,
    width: 0.8,
    loop: run(0, 12_000, 0, swelling(-1), [0.5]),
  },
]

type Spark = [x: number, delay: number, duration: number, width: number]

const SPARKS: Spark[] = [
  [0.1, 0, 7000, 4],
  [0.24, 1800, 8200, 3],
  [0.38, 900, 6400, 5],
  [0.52, 3000, 7600, 3],
  [0.66, 400, 6800, 4],
  [0.8, 2400, 8800, 3],
  [0.9, 1200, 7200, 5],
  [0.3, 4200, 7400, 3],
  [0.6, 5200, 6600, 4],
  [0.18, 6000, 8000, 3],
]

const sway = along([0, 0], [0.5, 14], [1, -6])
const shine = along([0, 0], [0.2, 1], [0.7, 0.8], [1, 0])

const rising = (part: number) => ({
  opacity: shine(part),
  transform: `translate(${sway(part)}px, ${95 - 60 * part}cqh)`,
})

/**
 * The parts join the corners of `sway` and `shine`. Both ends have opacity 0, so the wait and the
 * jump back down aren't seen.
 */
export const sparks = SPARKS.map(([x, delay, duration, width]) => ({
  x,
  width,
  loop: run(delay, duration, 0, rising, [0, 0.2, 0.5, 0.7, 1]) satisfies Loop,
}))
