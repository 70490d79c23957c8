/** A piece of a recording or film, in seconds. */
export type TrimWindow = { start: number; length: number }

/** How long a piece may be, in seconds. */
export type TrimLimits = { min?: number; max?: number }

export const SHORTEST_PIECE = 0.3
export const LONGEST_PIECE = 5

const between = (least: number, value: number, most: number) => Math.max(least, Math.min(value, most))
const toMilliseconds = (seconds: number) => Math.round(1000 * seconds) / 1000

/**
 * The piece nearest to the one wanted that fits `total` and the limits; whatever is shorter than they allow stays
 * whole. `total` is 0 while nobody knows it.
 */
export function clampWindow(
  wanted: TrimWindow,
  total: number,
  { min = SHORTEST_PIECE, max = LONGEST_PIECE }: TrimLimits = {},
): TrimWindow {
  const whole = total > 0 ? total : wanted.start + between(min, wanted.length, max)
  const length = between(min, Math.min(wanted.length, whole), max)
  const start = between(0, wanted.start, Math.max(0, whole - length))
  return { start: toMilliseconds(start), length: toMilliseconds(Math.min(length, whole - start)) }
}
