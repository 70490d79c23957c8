/*
 * Paints each pixel by its place: two sine curves are the ridges of a far and a near hill, and
 * what lies above both is sky.
 */
import { png } from '../scripts/png.mjs'

/** Hills under a sky of that hue, as a PNG. */
export function drawPicture(width: number, height: number, hue: number): Buffer {
  // HSL to RGB with a saturation of 0.7, here as 0.35 times 2.
  const colour = (turn: number, light: number) => {
    const channel = (n: number) => {
      const k = (n + (hue + turn) / 30) % 12
      return Math.round(
        255 * (light - 0.35 * Math.max(-1, Math.min(k - 3, 9 - k, 1)) * Math.min(light, 1 - light) * 2),
      )
    }
    return [channel(0), channel(8), channel(4)]
  }
  return png(width, height, (x, y) => {
    const far = 0.55 + 0.08 * Math.sin((x / width) * 7 + hue)
    const near = 0.75 + 0.1 * Math.sin((x / width) * 4 + hue * 2)
    const at = y / height
    return at > near ? colour(40, 0.3) : at > far ? colour(20, 0.45) : colour(0, 0.9 - at * 0.4)
  })
}
