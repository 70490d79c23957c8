import { expect, it } from 'vitest'
import { type Ball, type Field, fly, serve } from './physics'

const field: Field = { width: 520, height: 760, ceiling: 64, deck: 680 }
const half = () => 0.5

/** Just above the paddle, on its way down. */
const falling = (x: number): Ball => ({ x, y: 655, vx: 0, vy: 500, speed: 500 })
/**
 * Degrees from straight up, positive to the right; `vy` is negated because y grows downwards.
 */
const angleOf = ({ vx, vy }: Ball) => Math.round((Math.atan2(vx, -vy) * 180) / Math.PI)

it.each([
  ['at the paddle’s end', 260 + 68.7, half, 60],
  ['half way', 260 - 34.35, half, -30],
  ['in the middle by chance', 262, () => 0.99, 7],
  ['past it', 260 + 69, half, null],
])('leaves the paddle flatter the further out it was met: %s', (_, x, random, angle) => {
  // The reach is 54 + 14.7 = 68.7, so 34.35 to the left is half of it and gives -30°. At 262
  // chance decides: 0.24 × 0.99 - 0.12 = 0.1176, times 60° is about 7°.
  const { ball, event } = fly(falling(x), field, 260, 0.016, random)
  expect([event, event && angleOf(ball)]).toEqual(angle === null ? [null, null] : ['hit', angle])
  if (event) expect(ball.speed).toBeCloseTo(522.5)
})

it('stays inside, grows faster up to a limit, and is lost at the bottom alone', () => {
  let ball = serve(field, () => 0.9)
  let hits = 0
  for (let frames = 0; frames < 60_000 && hits < 40; frames++) {
    const next = fly(ball, field, ball.x + 20, 0.016, half)
    ball = next.ball
    expect(next.event).not.toBe('lost')
    expect(ball.x).toBeGreaterThanOrEqual(21)
    expect(ball.x).toBeLessThanOrEqual(499)
    if (next.event === 'hit') hits += 1
  }
  expect([hits, ball.speed]).toEqual([40, 1200])
  while (true) {
    const { ball: next, event } = fly(ball, field, -500, 0.033, half)
    ball = next
    if (event) {
      expect([event, ball.y > 760]).toEqual(['lost', true])
      break
    }
  }
})
