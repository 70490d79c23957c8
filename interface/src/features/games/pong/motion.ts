/*
 * Keeps the state of a round outside React and writes it straight into styles. A ResizeObserver
 * measures the field, start serves the ball, and step then moves paddle and ball, draws, and asks
 * for the next frame until a miss. Flight and collisions come from fly; the outside steers through
 * aim, steer and wait, and must call end when done.
 */
import { reduceMotion } from '@/theme/motion'
import { type Ball, clamp, type Field, fly, HEART, PADDLE, serve, startHeight } from './physics'

const TOP_BAR = 64
const UNDER_PADDLE = 56
const KEY_SPEED = 760
/** A frame that took longer slows the game down, or the heart would jump past the paddle. */
const LONGEST_STEP = 0.033
/**
 * Keeps the paddle's centre half its width away from either side.
 */
const EDGE = PADDLE.width / 2

type Parts = Record<'heart' | 'paddle' | 'ripple' | 'score', HTMLElement>
type Tell = { hit(score: number): void; lost(score: number): void }

export type Motion = ReturnType<typeof createMotion>

/** Moves the drawings of a field by their styles alone; only hits and misses are told. */
export function createMotion(box: HTMLElement, parts: Parts, safeBottom: () => number, tell: Tell) {
  // Unset until the observer first reports, so aim and start check for it.
  let field: Field
  let ball: Ball | null = null
  let score = 0
  // The paddle chases aim, which pointer and keys set. Pulse jumps to 1 on a hit and fades to 0,
  // squashing the heart.
  let [aim, paddle, keys, tilt, pulse] = [0, 0, 0, 0, 0]
  let frame = 0
  let seenAt = 0
  let waits = false

  function draw(x: number, y: number) {
    const { heart } = parts
    // The heart is 0.9 as high as wide, so 0.45 is half its height and x, y is its centre.
    heart.style.translate = `${x - HEART / 2}px ${y - 0.45 * HEART}px`
    heart.style.rotate = `${tilt}deg`
    heart.style.scale = `${1 + 0.3 * pulse} ${1 - 0.24 * pulse}`
    parts.paddle.style.translate = `${paddle - EDGE}px ${field.deck + 6 * pulse}px`
    parts.score.style.scale = `${1 + 0.18 * pulse}`
  }

  const rest = () => draw(field.width / 2, startHeight(field))

  function ripple(x: number) {
    parts.ripple.style.translate = `${x - 40}px ${field.deck - 40}px`
    if (reduceMotion.get()) return
    const ring = [
      { opacity: 0.7, scale: 0.3 },
      { opacity: 0, scale: 1.6 },
    ]
    parts.ripple.animate(ring, { duration: 420, easing: 'ease-out' })
  }

  function step(now: number) {
    frame = 0
    // The first frame has nothing to measure from and counts as 16 ms. A gap of 50 ms counts as
    // 33.
    const dt = Math.min(LONGEST_STEP, seenAt ? (now - seenAt) / 1000 : 0.016)
    seenAt = now
    if (!ball) return
    aim = clamp(aim + keys * KEY_SPEED * dt, EDGE, field.width - EDGE)
    // At 16 ms the paddle covers 0.448 of the remaining way. The cap at 1 keeps it from
    // overshooting.
    paddle += (aim - paddle) * Math.min(1, 28 * dt)
    const next = fly(ball, field, paddle, dt, Math.random)
    ball = next.ball
    const { x, y } = ball
    if (next.event === 'lost') {
      // Cleared before lost is told, so no further frame is asked for.
      ball = null
      tilt = pulse = 0
      draw(x, Math.min(y, field.deck))
      return tell.lost(score)
    }
    pulse = next.event ? 1 : Math.max(0, pulse - 4.5 * dt)
    tilt += (clamp(ball.vx / 18, -32, 32) - tilt) * Math.min(1, 10 * dt)
    draw(x, y)
    if (next.event) {
      score += 1
      ripple(x)
      tell.hit(score)
    }
    go()
  }

  function go() {
    // At most one frame is pending, so start and wait may both call this.
    if (!frame && ball && !waits) frame = requestAnimationFrame(step)
  }
  function pause() {
    cancelAnimationFrame(frame)
    // Forgetting the time keeps a pause from counting as one long step.
    frame = seenAt = 0
  }

  const measure = new ResizeObserver(() => {
    const { clientWidth: width, clientHeight: height } = box
    field = { width, height, ceiling: TOP_BAR, deck: height - safeBottom() - UNDER_PADDLE - PADDLE.height }
    box.style.setProperty('--start', `${startHeight(field)}px`)
    // In mid-round only the bounds change; otherwise paddle and heart return to the middle.
    if (ball) return
    aim = paddle = width / 2
    rest()
  })
  measure.observe(box)

  return {
    /** `x` in the window. */
    aim(x: number) {
      if (field) aim = clamp(x - box.getBoundingClientRect().left, EDGE, field.width - EDGE)
    },
    /** -1, 0 or 1. */
    steer(direction: number) {
      keys = direction
    },
    /** Answers whether there is a field to play on. */
    start() {
      if (!field?.width) return false
      score = tilt = pulse = 0
      ball = serve(field, Math.random)
      draw(ball.x, ball.y)
      go()
      return true
    },
    /** While something else is in front. */
    wait(on: boolean) {
      waits = on
      if (on) {
        keys = 0
        pause()
      } else go()
    },
    end() {
      measure.disconnect()
      pause()
      ball = null
    },
  }
}
