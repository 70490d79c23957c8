/*
 * Pins the seeded random numbers behind the scenes, so that a change in seed, formula or order of
 * draws shows up here.
 */
import { expect, test } from 'vitest'
import { createParticles, thinned } from './particles'
import { STARS, TWINKLES } from './star-field'

test('the sky is the same at every start', () => {
  expect(STARS).toHaveLength(110)
  expect(STARS[0]!.x).toBeCloseTo(80.876, 3)
  expect(STARS[0]!.y).toBeCloseTo(23.366, 3)
  expect(STARS[0]!.r).toBeCloseTo(0.836, 3)
  expect(STARS.filter(({ r }) => r >= 1.3)).toHaveLength(13)
  // The twinkles draw after all 110 stars, so one draw more or less per star would move them too.
  expect(TWINKLES).toHaveLength(8)
  expect(TWINKLES[7]!.x).toBeCloseTo(60.058, 3)
  expect(TWINKLES[7]!.y).toBeCloseTo(64.792, 3)
})

test('a small preview draws every other particle', () => {
  const flakes = createParticles(20261103, 34)
  expect(thinned(flakes, 0.5)).toEqual(flakes)
  // Thinning starts below 0.5, not at it, and keeps even indexes: 17 of 34.
  expect(thinned(flakes, 0.28)).toHaveLength(17)
  expect(thinned(flakes, 0.28)[1]).toBe(flakes[2])
})
