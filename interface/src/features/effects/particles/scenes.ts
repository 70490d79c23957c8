/*
 * Makes effects that are laid out from the layer's width and height alone. The recipes draw
 * numbers for each particle and derive its stops from them, so one number, such as the sway,
 * shapes several stops together. Properties are evaluated from top to bottom, so moving a line
 * with a `draw` call gives other numbers to what follows.
 */
import { NEON_CYAN, NEON_PINK, type Recipe, spark, stay, times } from './particle'

// What fills the whole chat, wherever the message is.

const AURORA = [
  ['#3DFFB0', '#2EE6D6'],
  ['#A66BFF', '#FF6BD6'],
  ['#50FF96', '#7A7CFF'],
  ['#2EE6D6', '#A66BFF'],
]

/** To one side and the other in turn. */
const inTurn = (i: number, far: number) => (i % 2 ? far : -far)

export const balloons: Recipe = ({ draw, glyph, w, h }) =>
  times(7, i => {
    // Even ones lean left first, odd ones right; a sway of 20 goes 20, -12, 6. Each rises from h +
    // 30 by h + 110 and so ends at -80, above the layer.
    const sway = inTurn(i, draw(14, 30))
    return {
      glyph,
      size: draw(34, 50),
      x: (w * (i + 0.5)) / 7 + draw(-18, 18),
      y: h + 30,
      at: stay(draw(0, 0.28), 0.72),
      dx: [0, sway, -0.6 * sway, 0.3 * sway],
      dy: [0, -0.25 * h, -0.8 * h, -(h + 110)],
      opacity: [0, 1, 1, 0.6],
      scale: [0.85, 1, 1, 1],
      rotate: [0, 0.3 * sway, -0.3 * sway, 0],
    }
  })

export const aurora: Recipe = ({ draw, w, h }) => {
  // At h = 800 this is 440, not 496. The centre at half of it keeps the veil's top edge at 0.
  const veil = Math.min(0.62 * h, 440)
  return [
    {
      shape: 'veil',
      color: 'rgba(6,14,38,0.6)',
      color2: 'rgba(6,14,38,0.28)',
      size: 0,
      w,
      h: veil,
      x: w / 2,
      y: veil / 2,
      at: [0, 0.2, 0.75, 1],
      opacity: [0, 1, 1, 0],
    },
    ...times(4, i => {
      // With w = 400 a ribbon reaches 360 to either side of its centre, more than 200 plus the
      // largest offset of 40 and drift of 80, so its ends stay outside.
      const drift = inTurn(i, draw(40, 80))
      const [color, color2] = AURORA[i]!
      return {
        shape: 'ribbon' as const,
        color,
        color2,
        size: 0,
        curve: draw(0, 2 * Math.PI),
        w: 1.8 * w,
        h: draw(150, 200),
        x: w / 2 + draw(-40, 40),
        y: 70 + i * draw(36, 50),
        at: stay(draw(0, 0.12) + 0.03 * i, draw(0.78, 0.86)),
        dx: [-0.4 * drift, 0, 0.6 * drift, drift],
        dy: [-14, 0, 4, 8],
        opacity: [0, 1, 0.9, 0],
        scale: [0.94, 1, 1.04, 1.06],
        rotate: [draw(-6, 6), draw(-4, 4), draw(-6, 6), draw(-4, 4)],
      }
    }),
    ...times(6, () =>
      spark(
        {
          color: '#FFFFFF',
          size: draw(2.5, 4.5),
          x: draw(16, w - 16),
          y: draw(16, Math.min(0.45 * h, 320)),
          at: stay(draw(0.05, 0.6), 0.3),
        },
        'dot',
      ),
    ),
  ]
}

export const snow: Recipe = ({ draw, w, h }) =>
  times(24, i => {
    const crystal = i % 3 === 0
    const sway = inTurn(i, draw(12, 34))
    // Both branches draw once, so the choice does not shift the numbers after it. A fall of h + 2
    // * size from -size ends one size below the layer.
    const size = crystal ? draw(16, 26) : draw(10, 22)
    const peak = draw(0.6, 1)
    return {
      shape: crystal ? 'star' : 'flake',
      size,
      x: draw(10, w - 10),
      y: -size,
      at: stay(draw(0, 0.35), draw(0.6, 0.72)),
      dx: [0, sway, -0.4 * sway, 0.6 * sway],
      dy: [0, 0.18 * h, 0.72 * h, h + 2 * size],
      opacity: [0, peak, peak, 0.4 * peak],
      scale: [0.9, 1, 1, 0.95],
      rotate: crystal ? [0, 40, 120, 170] : undefined,
      sx: crystal ? undefined : [1, 0.85, 1, 0.9],
    }
  })

export const quake: Recipe = ({ draw, w, h }) =>
  times(14, i => {
    const size = draw(5, 12)
    const lift = draw(40, 110)
    const ground = i < 10
    // Of the four at the sides, odd ones start at x = 8 and move right, even ones at w - 8 and
    // move left.
    const inwards = i % 2 ? 1 : -1
    return {
      shape: 'dot',
      color: i % 3 ? 'rgba(150,128,104,0.75)' : 'rgba(110,94,80,0.85)',
      size,
      x: ground ? draw(10, w - 10) : i % 2 ? 8 : w - 8,
      y: ground ? h - 6 : draw(0.2 * h, 0.6 * h),
      at: stay(draw(0, 0.22), draw(0.5, 0.65)),
      dx: ground
        ? [0, draw(-14, 14), draw(-22, 22), draw(-26, 26)]
        : [0, 16 * inwards, 26 * inwards, 30 * inwards],
      dy: ground ? [0, -lift, -0.6 * lift, 10] : [0, 10, 60, 130],
      opacity: [0, 1, 0.85, 0],
      scale: [0.6, 1, 1, 0.8],
    }
  })

const FLICKER = [0, 1, 0.2, 1, 0.45, 1, 1, 0]
/**
 * Eight moments for the eight opacities of FLICKER. The delay moves the five inner ones and must
 * stay below 0.38, or 0.42 + delay would reach 0.8 and break the order.
 */
const flickerAt = (delay: number) => [
  0,
  ...[0.06, 0.12, 0.2, 0.3, 0.42].map(moment => moment + delay),
  0.8,
  1,
]

export const neon: Recipe = ({ draw, w, h }) => {
  const frame = { shape: 'frame' as const, size: 0, x: w / 2, y: h / 2 }
  // These are the corners of the inner frame, which is 44 narrower than the layer and so 22 from
  // each side. Even ones lie on the left and are pink, odd ones on the right and cyan.
  const corners = [
    [22, 22],
    [w - 22, 22],
    [22, h - 22],
    [w - 22, h - 22],
  ] as const
  return [
    {
      ...frame,
      color: NEON_PINK,
      color2: NEON_CYAN,
      w: w - 8,
      h: h - 8,
      at: flickerAt(0),
      opacity: FLICKER,
      scale: [1.02, 1, 1, 1, 1, 1, 1, 1],
    },
    {
      ...frame,
      color: NEON_CYAN,
      w: w - 44,
      h: h - 44,
      at: flickerAt(0.04),
      opacity: FLICKER.map(light => 0.7 * light),
    },
    ...corners.flatMap(([x, y], corner) =>
      times(2, () =>
        spark(
          {
            color: corner % 2 ? NEON_CYAN : NEON_PINK,
            size: draw(5, 9),
            x: x + draw(-14, 14),
            y: y + draw(-14, 14),
            at: stay(draw(0.1, 0.5), 0.3),
          },
          'dot',
        ),
      ),
    ),
  ]
}

export const money: Recipe = ({ draw, w, h }) =>
  times(18, i => {
    const sway = inTurn(i, draw(16, 40))
    const size = draw(46, 62)
    // It falls from -30 to h + 30. Where start and life exceed 1 together, as 0.32 and 0.72 do,
    // `stay` ends it at 1 and squeezes its stops.
    return {
      shape: 'bill',
      size,
      w: size,
      h: 0.48 * size,
      x: draw(20, w - 20),
      y: -30,
      at: stay(draw(0, 0.32), draw(0.62, 0.72)),
      dx: [0, sway, -0.5 * sway, 0.8 * sway],
      dy: [0, 0.2 * h, 0.75 * h, h + 60],
      opacity: [0, 1, 1, 0.7],
      scale: [0.9, 1, 1, 1],
      rotate: [draw(-30, 30), draw(-60, 60), draw(-120, 120), draw(-180, 180)],
      // They flip as they fall.
      sx: [1, 0.3, 1, 0.4],
    }
  })
