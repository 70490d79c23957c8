/*
 * Recipes for effects that spread from around one point. Each takes its numbers from `draw` and
 * returns a list of particles, whose lists hold one value for each stop in `at`, a part of the
 * effect's whole time. Downwards is positive, so a negative `dy` rises.
 */
import { GOLD, type Recipe, stay, times } from './particle'

// What flies out of the message.

const CONFETTI = ['#FF6B6B', '#FFD93D', '#6BCB77', '#4D96FF', '#C77DFF', '#FF8FAB']
/**
 * Picked by `i % 6`, like the confetti, so the number of colours and that 6 must change together.
 */
const HEARTS = ['#FF4D6D', '#FF8FAB', '#FF2E63', '#FFB3C6', '#E5383B', '#FF5C8A']

type Range = [from: number, to: number]
/**
 * `latest` and `life` add up to less than 1 in both uses here, 0.98 and 0.97. The browser refuses
 * keyframes with a stop past 1.
 */
type Rising = {
  count: number
  spread: number
  up: Range
  size: Range
  life: number
  latest: number
  sway: number
  scale: number[]
}

/**
 * Sideways and upward motion progress at different rates, which bends the path. A rise of 200
 * gives a `dy` of 0, -40, -150 and -200.
 */
const rising =
  ({ count, spread, up, size, life, latest, sway, scale }: Rising): Recipe =>
  ({ draw, glyph, x, y }) =>
    times(count, () => {
      const rise = draw(...up)
      const side = draw(-sway, sway)
      return {
        glyph,
        size: draw(...size),
        x: x + draw(-spread, spread),
        y: y + draw(-10, 10),
        at: stay(draw(0, latest), life),
        dx: [0, 0.3 * side, 0.8 * side, side],
        dy: [0, -0.2 * rise, -0.75 * rise, -rise],
        opacity: [0, 1, 0.95, 0],
        scale,
        rotate: [0, draw(-12, 12), draw(-20, 20), draw(-24, 24)],
      }
    })

export const heart = rising({
  count: 10,
  spread: 46,
  up: [150, 280],
  size: [16, 30],
  life: 0.62,
  latest: 0.36,
  sway: 46,
  scale: [0.4, 1, 1, 0.85],
})

export const fire = rising({
  count: 12,
  spread: 70,
  up: [90, 210],
  size: [18, 34],
  life: 0.55,
  latest: 0.42,
  sway: 24,
  scale: [0.6, 1.1, 0.9, 0.4],
})

export const like: Recipe = ({ draw, glyph, x, y }) => [
  {
    glyph,
    size: 72,
    x,
    y: y - 30,
    at: [0, 0.18, 0.7, 0.95],
    dy: [0, -24, -34, -48],
    opacity: [0, 1, 1, 0],
    scale: [0.3, 1.15, 1, 0.9],
    rotate: [-18, 4, 0, 0],
  },
  ...times(8, i => {
    // Eight directions 45° apart, each off by at most 0.2 radians, about 11°, so neighbours never
    // swap places.
    const angle = (2 * Math.PI * i) / 8 + draw(-0.2, 0.2)
    const far = draw(90, 130)
    return {
      glyph,
      size: draw(16, 22),
      x,
      y: y - 30,
      at: stay(0.1, 0.6),
      dx: [0, 0.4, 0.9, 1].map(part => part * far * Math.cos(angle)),
      dy: [0, 0.4, 0.9, 1].map(part => part * far * Math.sin(angle)),
      opacity: [0, 1, 0.9, 0],
      scale: [0.4, 1, 1, 0.7],
      rotate: [0, 0, 0, draw(-30, 30)],
    }
  }),
]

export const party: Recipe = ({ draw, glyph, x, y }) => [
  {
    glyph,
    size: 56,
    x,
    y: y - 20,
    at: [0, 0.14, 0.6, 0.85],
    dy: [0, -10, -16, -24],
    opacity: [0, 1, 1, 0],
    scale: [0.3, 1.1, 1, 0.9],
    rotate: [-20, 6, 0, 0],
  },
  ...times(24, i => {
    // From -153° to -27°, a fan that opens upwards.
    const angle = draw(-0.85 * Math.PI, -0.15 * Math.PI)
    const speed = draw(120, 230)
    // The added 40 and 110 act as gravity: straight up at speed 200, `dy` runs 0, -120, -110, 10,
    // ending below the start.
    const [right, down] = [speed * Math.cos(angle), speed * Math.sin(angle)]
    return {
      color: CONFETTI[i % 6],
      size: draw(7, 11),
      x,
      y: y - 20,
      at: stay(draw(0.04, 0.16), draw(0.7, 0.84)),
      dx: [0, 0.55 * right, 0.95 * right, 1.05 * right],
      dy: [0, 0.6 * down, 0.75 * down + 40, 0.5 * down + 110],
      opacity: [0, 1, 1, 0],
      scale: [0.6, 1, 1, 0.9],
      rotate: [0, draw(90, 200), draw(250, 420), draw(400, 600)],
    }
  }),
]

export const sparkles: Recipe = ({ draw, glyph, x, y }) =>
  times(18, i => {
    const angle = draw(0, 2 * Math.PI)
    const far = draw(20, 150)
    // Every fourth is the effect's own glyph, 5 of the 18; the others are golden stars.
    const large = i % 4 === 0
    return {
      glyph: large ? glyph : '✦',
      color: large ? undefined : GOLD[i % 4],
      size: large ? draw(18, 26) : draw(10, 20),
      x: x + far * Math.cos(angle),
      y: y - 40 + 0.7 * far * Math.sin(angle),
      at: stay(draw(0, 0.6), 0.38),
      dy: [0, -4, -12, -18],
      opacity: [0, 1, 0.9, 0],
      scale: [0, 1.2, 0.8, 0],
      rotate: [0, 30, 70, 90],
    }
  })

/**
 * The ring grows from 8 to 144 wide, 40 times 0.2 to 40 times 3.6, and has faded at 0.42 of the
 * time.
 */
export const heartburst: Recipe = ({ draw, x, y }) => [
  {
    shape: 'ring',
    color: 'rgba(255,92,138,0.85)',
    size: 40,
    x,
    y: y - 30,
    at: [0, 0.08, 0.3, 0.42],
    opacity: [0, 1, 0.4, 0],
    scale: [0.2, 1, 3, 3.6],
  },
  ...times(22, i => {
    const angle = (2 * Math.PI * i) / 22 + draw(-0.15, 0.15)
    const far = draw(90, 190)
    // The 40 lifts every heart before it falls: one that flies straight to the right has a `dy` of
    // 0, -28, -20 and 50.
    const [right, down] = [far * Math.cos(angle), far * Math.sin(angle) - 40]
    return {
      shape: 'heart' as const,
      color: HEARTS[i % 6],
      size: draw(14, 30),
      x,
      y: y - 30,
      at: stay(draw(0.02, 0.1), draw(0.72, 0.86)),
      dx: [0, 0.7 * right, right, 1.05 * right],
      dy: [0, 0.7 * down, down + 20, down + 90],
      opacity: [0, 1, 1, 0],
      scale: [0.3, 1.15, 1, 0.8],
      rotate: [0, draw(-25, 25), draw(-35, 35), draw(-45, 45)],
    }
  }),
]
