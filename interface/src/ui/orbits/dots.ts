/*
 * Computes the dots that trail behind a reward's planet on its ring and draws them as one SVG
 * picture. The helpers give dots as angles and sizes relative to the planet; `tails` picks colours
 * and shapes for each look, and `drawDots` turns the angles into coordinates through `placeOf`.
 * Negative angles lie behind a planet that stands at the top and moves clockwise.
 */
import type { RewardOrbit } from '@/lib/orbits/orbits'

/** On the ring, in degrees clockwise from its top. */
export type Dot = { angle: number; size: number; color: string; opacity: number }

/**
 * Floor for a dot's diameter: with a planet of 10, the last flame dot would be 0.95 * 10 / 22 =
 * 0.43 and becomes 1.5. Its opacity still fades.
 */
const LEAST = 1.5

/**
 * The default weight falls from 1 to 1 / count and never reaches 0, so the last dot still shows: 4
 * dots weigh 1, 0.75, 0.5 and 0.25.
 */
const tail = (
  count: number,
  dotAt: (i: number, weight: number) => Dot,
  weightOf = (i: number) => 1 - i / count,
) => Array.from({ length: count }, (_, i) => dotAt(i, weightOf(i)))

/**
 * Spans -4 to -44.8 degrees. Each dot with i % 3 === 1 shrinks to 0.6 of its weight, so the trail
 * looks uneven instead of tapering smoothly.
 */
const trail = (planet: number, size: number, opacity: number, [light, odd, even]: [string, string, string]) =>
  tail(
    18,
    (i, weight) => ({
      angle: -(4 + 2.4 * i),
      size: Math.max(LEAST, size * planet * weight),
      color: i % 4 === 0 ? light : i % 2 ? odd : even,
      opacity: opacity * weight,
    }),
    i => (1 - i / 18) * (i % 3 === 1 ? 0.6 : 1),
  )

const flame = (planet: number, colorAt: (i: number) => string) =>
  tail(22, (i, weight) => ({
    angle: -(3 + 2.6 * i),
    size: Math.max(LEAST, 0.95 * planet * weight),
    color: colorAt(i),
    opacity: 0.85 * weight,
  }))

/** Where the crown's moons stand. */
export const MOONS = [120, 240]

/**
 * Starts one step behind each moon, so the moon at 120 gets dots at 116, 112, 108 and 104.
 */
const moonTails = (planet: number) =>
  MOONS.flatMap(angle =>
    tail(4, (k, weight) => ({
      angle: angle - 4 * (k + 1),
      size: Math.max(LEAST, 0.32 * planet * weight),
      color: '#FFD66B',
      opacity: 0.8 * weight,
    })),
  )

type Look = RewardOrbit['look']

/** What follows the planet of a reward, and its glow. */
export const tails: Record<Look, { glow: string; dots: (planet: number) => Dot[] }> = {
  comet: { glow: '#5CCBFF', dots: planet => flame(planet, i => (i < 3 ? '#E8FDFF' : '#8FE9FF')) },
  builder: {
    glow: '#FF6A00',
    dots: planet => flame(planet, i => (i < 3 ? '#FFF1B8' : i < 9 ? '#FFB02E' : '#FF5A1F')),
  },
  constellation: {
    glow: '#A35CFF',
    dots: planet => trail(planet, 0.62, 0.9, ['#FFFFFF', '#B57CFF', '#E3C8FF']),
  },
  crown: {
    glow: '#FFB300',
    dots: planet => [...trail(planet, 0.7, 0.95, ['#FFF6D6', '#FFC93C', '#FFE08A']), ...moonTails(planet)],
  },
}

/** Three white ones, which turn the other way. */
export const sparkles: Partial<Record<Look, string>> = {
  constellation: '#C79BFF',
  crown: '#FFD66B',
  builder: '#FFB35C',
}
export const SPARKLES: Dot[] = [0, 120, 240].map(angle => ({ angle, size: 5, color: '#FFFFFF', opacity: 1 }))

/** A place on a ring of this radius, in a square of this side. */
export function placeOf(angle: number, radius: number, side: number) {
  // The sine goes with x and the cosine is subtracted, since 0 is the top and y grows downwards:
  // 90 degrees gives the rightmost point.
  const turn = (Math.PI * angle) / 180
  return { x: side / 2 + radius * Math.sin(turn), y: side / 2 - radius * Math.cos(turn) }
}

/** All of them as one picture, for a style. */
export function drawDots(dots: readonly Dot[], glow: string, radius: number, side: number): string {
  const circles = dots.map(({ angle, size, color, opacity }) => {
    const { x, y } = placeOf(angle, radius, side)
    return { at: `cx="${x.toFixed(2)}" cy="${y.toFixed(2)}" r="${(size / 2).toFixed(2)}"`, color, opacity }
  })
  const draw = (fill: (color: string) => string) =>
    circles
      .map(
        ({ at, color, opacity }) => `<circle ${at} fill="${fill(color)}" opacity="${opacity.toFixed(2)}"/>`,
      )
      .join('')
  // The blurred copy in the glow colour comes first, so that it lies under the sharp dots.
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${side}" height="${side}"><filter id="b" x="0" y="0" width="${side}" height="${side}" filterUnits="userSpaceOnUse"><feGaussianBlur stdDeviation="2"/></filter><g filter="url(#b)">${draw(() => glow)}</g>${draw(color => color)}</svg>`
  // Without the encoding, the `#` of a colour would cut the address off and a double quote would
  // end the CSS string.
  return `url("data:image/svg+xml,${encodeURIComponent(svg)}")`
}
