/** All in pixels of the field, seconds and radians. */
export const HEART = 50
export const PADDLE = { width: 108, height: 18 }
const R = 21
const START_SPEED = 420
const SPEED_UP = 1.045
const MAX_SPEED = 1200
const MAX_ANGLE = Math.PI / 3
const START_ANGLE = Math.PI / 7
/** From the paddle's middle to where the heart still touches it. */
const REACH = PADDLE.width / 2 + 0.7 * R
/** A hit nearer to the middle than this share of the reach leaves at a small angle of chance. */
const CENTRE = 0.06

export type Field = { width: number; height: number; ceiling: number; deck: number }
export type Ball = { x: number; y: number; vx: number; vy: number; speed: number }

export const clamp = (value: number, low: number, high: number) => Math.min(Math.max(value, low), high)

export const startHeight = ({ ceiling, deck }: Field) => ceiling + 0.35 * (deck - ceiling)

export function serve(field: Field, random: () => number): Ball {
  const angle = (2 * random() - 1) * START_ANGLE
  return {
    x: field.width / 2,
    y: startHeight(field),
    vx: START_SPEED * Math.sin(angle),
    vy: START_SPEED * Math.cos(angle),
    speed: START_SPEED,
  }
}

/** Moves the heart on; `event` says what has become of it. */
export function fly(before: Ball, field: Field, paddle: number, dt: number, random: () => number) {
  const ball = { ...before, x: before.x + before.vx * dt, y: before.y + before.vy * dt }
  if (ball.x < R || ball.x > field.width - R) {
    ball.vx = ball.x < R ? Math.abs(ball.vx) : -Math.abs(ball.vx)
    ball.x = clamp(ball.x, R, field.width - R)
  }
  if (ball.y < field.ceiling + R) {
    ball.y = field.ceiling + R
    ball.vy = Math.abs(ball.vy)
  }
  const arrives = ball.vy > 0 && ball.y + R >= field.deck && before.y + R <= field.deck + PADDLE.height / 2
  if (arrives && Math.abs(ball.x - paddle) <= REACH) {
    const met = clamp((ball.x - paddle) / REACH, -1, 1)
    const offset = Math.abs(met) < CENTRE ? 0.24 * random() - 0.12 : met
    const speed = Math.min(MAX_SPEED, ball.speed * SPEED_UP)
    const angle = offset * MAX_ANGLE
    const away = { speed, vx: speed * Math.sin(angle), vy: -speed * Math.cos(angle), y: field.deck - R }
    return { ball: { ...ball, ...away }, event: 'hit' as const }
  }
  return { ball, event: ball.y - R > field.height ? ('lost' as const) : null }
}
