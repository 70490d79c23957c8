import { createDraw } from './particles'

/** Place in percent, radius in pixels, opacity. */
export type Star = { x: number; y: number; r: number; a: number }

const draw = createDraw(20261006)

function stillStar(): Star {
  const big = draw() > 0.9
  return {
    x: 100 * draw(),
    y: 100 * draw(),
    r: big ? 1.3 + 0.6 * draw() : 0.5 + 0.7 * draw(),
    a: 0.35 + 0.55 * draw(),
  }
}

const twinkle = (): Star => ({ x: 6 + 88 * draw(), y: 4 + 90 * draw(), r: 1.6 + 0.8 * draw(), a: 1 })

// Both draw from one row of numbers, so their order counts.
export const STARS = Array.from({ length: 110 }, stillStar)
export const TWINKLES = Array.from({ length: 8 }, twinkle)

/** Small previews keep their stars visible. */
export const starRadius = (r: number, scale: number) => Math.max(0.4, r * Math.max(scale, 0.6))
