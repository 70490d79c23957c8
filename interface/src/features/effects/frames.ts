import type { EffectParticle } from './particles/particle'

/** What the browser moves a particle by: each value runs evenly from stop to stop, and rests before and after them. */
export function framesOf({ at, dx, dy, scale, rotate, sx, opacity }: EffectParticle): Keyframe[] {
  const frames = at.map((offset, i) => ({
    offset,
    opacity: opacity?.[i] ?? 1,
    // All have the same parts, or the browser would run from one whole to the other.
    transform: `translate(${dx?.[i] ?? 0}px, ${dy?.[i] ?? 0}px) scale(${scale?.[i] ?? 1}) rotate(${rotate?.[i] ?? 0}deg) scaleX(${sx?.[i] ?? 1})`,
  }))
  return [{ ...frames[0], offset: 0 }, ...frames, { ...frames.at(-1), offset: 1 }]
}

export const CAPTION: Keyframe[] = [
  { opacity: 0 },
  { opacity: 1, offset: 0.08 },
  { opacity: 1, offset: 0.85 },
  { opacity: 0 },
]

export const SHAKE_MS = 650

const JOLTS = [
  [0, 0, 0],
  [0.08, -11, 4],
  [0.17, 10, -3],
  [0.26, -9, 3],
  [0.36, 7, -2],
  [0.47, -5, 2],
  [0.6, 3, -1],
  [0.75, -1, 0],
  [1, 0, 0],
]

export const SHAKE: Keyframe[] = JOLTS.map(([offset, x, y]) => ({
  offset,
  transform: `translate(${x}px, ${y}px)`,
}))
