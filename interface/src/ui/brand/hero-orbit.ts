import { PLANET } from '@/theme/tokens'

const SAMPLES = 48
const TILT = (20 * Math.PI) / 180

const round = (value: number, digits: number) => Number(value.toFixed(digits))
const samples = Array.from({ length: SAMPLES + 1 }, (_, k) => k / SAMPLES)

const RADIUS = { x: 118, y: 30 }
const along = (at: number) => RADIUS.x * Math.cos(2 * Math.PI * at)
const across = (at: number) => RADIUS.y * Math.sin(2 * Math.PI * at)

/** The way of the dot around the mark, in a box of `viewBox` units: from its right end, first behind the mark. */
export const HERO_ORBIT = {
  t: samples.map(at => round(at, 4)),
  x: samples.map(at => round(along(at) * Math.cos(TILT) + across(at) * Math.sin(TILT), 2)),
  y: samples.map(at => round(across(at) * Math.cos(TILT) - along(at) * Math.sin(TILT), 2)),
  viewBox: 240,
  layerT: [0, 0.1519, 0.1529, 0.6519, 0.6529, 1],
  /** Opacity of the dot that is drawn behind the mark, and of the one in front, at the times of `layerT`. */
  behind: [1, 1, 0, 0, 1, 1],
  front: [0, 0, 1, 1, 0, 0],
  /** The dot's scale: the nearer, the larger. */
  depth: samples.map(at => 1 + 0.16 * Math.cos(2 * Math.PI * (at - 0.4029))),
  color: PLANET,
  width: 1.8,
  farArc: 'M 52.4 95.4 A 118 30 0 0 1 187.6 144.6',
  nearArc: 'M 187.6 144.6 A 118 30 0 0 1 52.4 95.4',
} as const
