/*
 * Checks which spots skySpotProblem refuses and how spotAt turns pixels into sky coordinates.
 */
import { expect, it } from 'vitest'
import type { SkyPoint, SkyStar } from '@/lib/messenger/areas/sky'
import { skySpotProblem, spotAt } from './spots'

const star = (x: number, y: number): SkyStar => ({ x, y, handle: 'ann', joined: '2026-01-31', activity: 0 })
const half = star(0.5, 0.5)

// From the star at 0.5, 0.5 the spot 0.52, 0.52 is about 0.028 away, inside the gap of 0.03; 0.54,
// 0.5 is 0.04 away. The last row shows that the centre is tested first.
it.each<[string, SkyPoint, SkyPoint | null, string | null]>([
  ['near the centre', { x: 0.1, y: 0.05 }, null, 'center'],
  ['clear of the centre', { x: 0.13, y: 0 }, null, null],
  ['near somebody’s star', { x: 0.52, y: 0.52 }, null, 'crowded'],
  ['beside it', { x: 0.54, y: 0.5 }, null, null],
  ['near one’s own', { x: 0.52, y: 0.52 }, { x: 0.5, y: 0.5 }, null],
  ['near both', { x: 0.11, y: 0 }, null, 'center'],
])('tells whether a spot is free: %s', (_, spot, mine, problem) => {
  expect(skySpotProblem(spot, { stars: [half, star(0.09, 0)], mine })).toBe(problem)
})

it('finds the spot under a press, never outside the sky', () => {
  const picture = { width: 520, height: 328 }
  // 286 / 520 * 2 - 1 is 0.1. Below, 400 / 328 * 2 - 1 is about 1.44 and is held at 1.
  expect(spotAt(286, 164, picture)).toEqual({ x: expect.closeTo(0.1), y: 0 })
  expect(spotAt(-3, 400, picture)).toEqual({ x: -1, y: 1 })
})
