export type Shape =
  | 'velmi'
  | 'velmi-laser'
  | 'heart'
  | 'flake'
  | 'star'
  | 'bill'
  | 'ribbon'
  | 'veil'
  | 'beam'
  | 'frame'
  | 'dot'
  | 'ring'

type Stops = readonly number[]

/** One moving thing of an effect. With neither glyph nor shape it is a strip of confetti. */
export type EffectParticle = {
  glyph?: string
  shape?: Shape
  color?: string
  color2?: string
  /** In pixels, as all lengths. */
  size: number
  /** Its box, where that is no square. */
  w?: number
  h?: number
  /** Where its centre begins. */
  x: number
  y: number
  /** The moments of the stops below, as fractions of the whole. */
  at: Stops
  dx?: Stops
  dy?: Stops
  opacity?: Stops
  scale?: Stops
  /** In degrees, clockwise. */
  rotate?: Stops
  /** How wide it looks when it turns about its own axis. */
  sx?: Stops
  /** The angle of the mascot's arm. */
  wave?: Stops
  /** Where a ribbon's wave begins. */
  curve?: number
}

/** What an effect is made from. Two with the same key look alike. */
export type Scene = {
  /** A number by chance. The order of the calls decides how an effect looks. */
  draw: (from: number, to: number) => number
  glyph: string
  /** Where it starts. */
  x: number
  y: number
  /** Of the whole layer. */
  w: number
  h: number
}

export type Recipe = (scene: Scene) => EffectParticle[]

export const times = <T>(count: number, make: (i: number) => T) =>
  Array.from({ length: count }, (_, i) => make(i))

export const NEON_PINK = '#FF2BD6'
export const NEON_CYAN = '#3DE8FF'
export const GOLD = ['#FFD66B', '#FFF4C2', '#FFB443', '#FFFFFF']

/** The stops of something that comes, stays and goes. */
export function stay(start: number, life: number): Stops {
  const end = Math.min(1, start + life)
  const lasts = end - start
  return [start, start + 0.15 * lasts, start + 0.7 * lasts, end]
}

type Place = Pick<EffectParticle, 'size' | 'x' | 'y' | 'at' | 'color'>

/** Lights up where it is; a little star without a shape. */
export const spark = (place: Place, shape?: Shape, lift = 0): EffectParticle => ({
  ...place,
  ...(shape ? { shape } : { glyph: '✦' }),
  dy: [0, 0.2 * lift, 0.7 * lift, lift],
  opacity: [0, 1, 0.9, 0],
  scale: [0.2, 1.15, 0.9, 0.2],
  rotate: [0, 20, 60, 90],
})
