/*
 * Builds two effects around one mascot particle with fixed stops. In the first, `between` reads
 * her own path at the moment a spark starts, so the trail lies where she is then. In the second,
 * the beams start from her eyes, and everything scales with her size.
 */
import { VELMI_EYES } from '../art/Velmi'
import { GOLD, NEON_CYAN, NEON_PINK, type Recipe, spark, stay, times } from './particle'

// The effects with the mascot in them.

/** The value at a moment between two stops. */
function between(at: readonly number[], values: readonly number[], moment: number): number {
  const next = at.findIndex(stop => stop >= moment)
  // The first stop gives 0 and no match gives -1; both return the first value, so moments belong
  // within the stops.
  if (next <= 0) return values[0]!
  const part = (moment - at[next - 1]!) / (at[next]! - at[next - 1]!)
  return values[next - 1]! + part * (values[next]! - values[next - 1]!)
}

export const velmi: Recipe = ({ draw, w, h }) => {
  const size = Math.min(150, 0.38 * w)
  const [x, y] = [-size, 0.42 * h]
  const middle = w / 2 - x
  const at = [0, 0.16, 0.26, 0.36, 0.46, 0.56, 0.66, 0.82, 1]
  // Offsets count from x, so `middle` puts her at w / 2. With w = 400, x is -150 and the last
  // offset 700, which ends at 550, her whole size past the edge.
  const dx = [0, 0.85 * middle, middle, middle, middle, middle + 4, middle + 10, 1.25 * middle, w + size - x]
  const dy = [40, -6, 0, -8, 0, -8, 0, -40, -120]
  return [
    {
      shape: 'velmi',
      size,
      x,
      y,
      at,
      dx,
      dy,
      scale: [0.8, 1, 1.02, 1, 1.02, 1, 1.02, 0.95, 0.85],
      rotate: [12, 4, 0, -3, 0, -3, 0, -8, -14],
      wave: [0, 10, 40, -10, 40, -10, 40, 10, 0],
    },
    // A trail, as she comes and as she goes.
    ...times(12, i => {
      const moment = i < 6 ? 0.03 + 0.035 * i : 0.68 + 0.05 * (i - 6)
      const dot = i % 3 !== 0
      return spark(
        {
          color: GOLD[i % 4],
          size: dot ? draw(5, 9) : draw(12, 18),
          x: x + between(at, dx, moment) - 0.3 * size + draw(-10, 10),
          y: y + between(at, dy, moment) + 0.2 * size + draw(-14, 14),
          at: stay(moment, 0.22),
        },
        dot ? 'dot' : undefined,
        30,
      )
    }),
  ]
}

export const laser: Recipe = ({ draw, w, h }) => {
  const size = Math.min(110, 0.3 * w)
  const y = h - 0.42 * size
  // Half a beam is 1.1 diagonals long, so from a point within the layer it passes every corner. It
  // shows from 0.16 to 0.86, while she is fully up.
  const beam = {
    shape: 'beam' as const,
    size: 0,
    w: 2.2 * Math.hypot(w, h),
    h: 14,
    y: y + VELMI_EYES.dy * size,
    at: [0.16, 0.24, 0.78, 0.86],
    opacity: [0, 1, 1, 0],
  }
  // At each stop the angles of the two beams add up to -180, so they sweep as mirror images.
  return [
    {
      shape: 'velmi-laser',
      size,
      x: w / 2,
      y,
      at: [0, 0.14, 0.86, 1],
      dy: [size, 0, 0, size],
      scale: [0.9, 1, 1, 0.9],
    },
    { ...beam, color: NEON_PINK, x: w / 2 - VELMI_EYES.dx * size, rotate: [-150, -128, -62, -45] },
    { ...beam, color: NEON_CYAN, x: w / 2 + VELMI_EYES.dx * size, rotate: [-30, -52, -118, -135] },
    ...times(8, i =>
      spark(
        {
          color: i % 2 ? NEON_CYAN : NEON_PINK,
          size: draw(4, 8),
          x: draw(20, w - 20),
          y: draw(40, 0.6 * h),
          at: stay(draw(0.25, 0.65), 0.2),
        },
        'dot',
      ),
    ),
  ]
}
