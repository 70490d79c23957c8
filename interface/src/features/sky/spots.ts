import type { SkyMap, SkyPoint } from '@/lib/messenger/areas/sky'

/** The picture's width in heights. */
export const SKY_ASPECT = 65 / 41
/** No star stands nearer to the centre, or to somebody else's star. */
export const SKY_CENTER_GAP = 0.12
export const SKY_STAR_GAP = 0.03

const square = (x: number, y: number) => x * x + y * y

export const isAt = (star: SkyPoint, spot: SkyPoint | null) => star.x === spot?.x && star.y === spot.y

/** Why no star can be lit there; null when it can. */
export function skySpotProblem({ x, y }: SkyPoint, { stars, mine }: SkyMap): 'center' | 'crowded' | null {
  if (square(x, y) < SKY_CENTER_GAP ** 2) return 'center'
  const others = stars.filter(star => !isAt(star, mine))
  return others.some(star => square(x - star.x, y - star.y) < SKY_STAR_GAP ** 2) ? 'crowded' : null
}

const within = (value: number) => Math.min(1, Math.max(-1, value))

/** Where in the sky a point of its picture lies, however far outside somebody has let go. */
export const spotAt = (
  x: number,
  y: number,
  { width, height }: { width: number; height: number },
): SkyPoint => ({
  x: within((x / width) * 2 - 1),
  y: within((y / height) * 2 - 1),
})
