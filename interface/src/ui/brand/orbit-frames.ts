import { type LoopFrames, pct } from '@/theme/css-loop'
import { HERO_ORBIT } from './hero-orbit'

const { t, x, y, depth, layerT } = HERO_ORBIT

/** Where the dot stands at sample `k`; `scale` is the size of one unit of the orbit's box. */
export const placeOnOrbit = (k: number, scale: number) => ({
  transform: `translate(${x[k]! * scale}px, ${y[k]! * scale}px) scale(${depth[k]})`,
})

/** The dot's way once around. */
export const wayFrames = (scale: number): LoopFrames =>
  Object.fromEntries(t.map((at, k) => [pct(at), placeOnOrbit(k, scale)]))

/** When the dot is seen: `HERO_ORBIT.behind` for the one behind the mark, `front` for the other. */
export const layerFrames = (opacities: readonly number[]): LoopFrames =>
  Object.fromEntries(layerT.map((at, k) => [pct(at), { opacity: opacities[k] }]))
