/*
 * Builds the listed effects with one place and key 1, and compares the count and the last particle
 * with stored numbers. A second test covers other keys and unknown names. A recipe change that
 * alters the draws needs new rows in the table.
 */
import { expect, it } from 'vitest'
import { particlesFor } from './particles'

/** The last particle shows whether all numbers before it were drawn in their order. */
const LAST = [
  { effect: 'heart', count: 10, x: 146.6, y: 452.7, at: 0.534, turn: -8.1 },
  { effect: 'party', count: 25, x: 149.9, y: 435.3, at: 0.657, turn: 417.5 },
  { effect: 'fire', count: 12, x: 138.3, y: 502.6, at: 0.54, turn: 16.9 },
  { effect: 'like', count: 9, x: 285, y: 483.8, at: 0.52, turn: -8.5 },
  { effect: 'balloons', count: 7, x: 370.8, y: 190, at: 0.66, turn: 0 },
  { effect: 'sparkles', count: 18, x: 153.5, y: 550.7, at: 0.439, turn: 90 },
  { effect: 'velmi', count: 13, x: 395.4, y: 288.7, at: 0.979, turn: 90 },
  { effect: 'aurora', count: 11, x: 266.6, y: 46.8, at: 0.475, turn: 90 },
  { effect: 'snow', count: 24, x: 132.9, y: 554.4, at: 0.498, turn: 0 },
  { effect: 'heartburst', count: 23, x: 334.5, y: 502.2, at: 0.573, turn: -11.3 },
  { effect: 'quake', count: 14, x: 34, y: 334.2, at: 0.547, turn: 0 },
  { effect: 'neon', count: 10, x: 382.9, y: 783.9, at: 0.454, turn: 90 },
  { effect: 'money', count: 18, x: 260.8, y: 570, at: 0.473, turn: 75.7 },
  { effect: 'laser', count: 11, x: 168.6, y: 449.4, at: 0.785, turn: 90 },
]

const place = { x: 200, y: 576, w: 400, h: 800 }

it.each(LAST)('$effect looks alike everywhere', ({ effect, count, x, y, at, turn }) => {
  const particles = particlesFor(effect, place, 1)
  const last = particles.at(-1)!
  expect(particles).toHaveLength(count)
  // The third stop is compared, so the path counts too: the last quake dot starts at x = 8 and has
  // moved 26 inwards, which gives 34.
  expect(last.x + (last.dx?.[2] ?? 0)).toBeCloseTo(x, 0)
  expect(last.y + (last.dy?.[2] ?? 0)).toBeCloseTo(y, 0)
  expect(last.at[2]).toBeCloseTo(at, 2)
  expect(last.rotate?.at(-1) ?? 0).toBeCloseTo(turn, 0)
})

it('makes another picture each time, and none of what it does not know', () => {
  expect(particlesFor('heart', place, 2)[0]!.x).not.toBeCloseTo(particlesFor('heart', place, 1)[0]!.x, 0)
  // Plain objects inherit `toString`, but the Map of recipes has no such entry, so the result is
  // empty.
  expect(particlesFor('toString', place, 1)).toEqual([])
})
