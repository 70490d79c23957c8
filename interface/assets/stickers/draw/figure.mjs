// A figure with limbs that takes poses. The ground is at y = 0 and up is less; the neck is at -150.
// A cast (kitten, Velmi, …) gives its colours and draws head, body and what hangs on them.
import { fill, limb, line, oval, put, scaled, solid } from './pen.mjs'

const SHOULDER = [54, -118]
const HIP = [32, -48]

/** Fingers for the hands that say something; all others are mittens. They point up from the wrist at (0, 0). */
export const hands = {
  mitten: color => solid(oval(0, 0, 29, 28), color, { depth: 6 }),
  thumb: color => [
    solid('M-17 -8C-22 -36 -18 -66 0 -68C18 -70 18 -44 13 -22Z', color, { depth: 6 }),
    solid('M-30 -12Q-30 -26 -14 -26H22Q36 -26 36 -13Q36 -4 32 -1Q38 4 35 12Q33 30 14 30H-14Q-32 30 -30 8Z', color, { depth: 7 }),
    line('M8 -6H32M8 12H32', 6),
  ],
  point: color => [solid('M-11 0V-52Q-11 -66 1 -66T13 -52V0Z', color, { depth: 5 }), solid(oval(0, 2, 27, 25), color, { depth: 6 })],
  peace: color => [
    put(-6, 0, solid('M-10 0V-52Q-10 -64 0 -64T10 -52V0Z', color, { depth: 4 }), { turn: -17 }),
    put(8, 0, solid('M-10 0V-52Q-10 -64 0 -64T10 -52V0Z', color, { depth: 4 }), { turn: 17 }),
    solid(oval(0, 4, 27, 25), color, { depth: 6 }),
  ],
  horns: color => [
    put(-18, 0, solid('M-9 0V-46Q-9 -58 0 -58T9 -46V0Z', color, { depth: 4 }), { turn: -12 }),
    put(18, 0, solid('M-9 0V-46Q-9 -58 0 -58T9 -46V0Z', color, { depth: 4 }), { turn: 12 }),
    solid('M-28 -8Q-28 -20 -14 -20H14Q28 -20 28 -8V8Q28 28 0 28T-28 8Z', color, { depth: 6 }),
    line('M-8 -17V-3M8 -17V-3', 6),
  ],
  shaka: color => [
    put(-16, 0, solid('M-9 0V-42Q-9 -54 0 -54T9 -42V0Z', color, { depth: 4 }), { turn: -58 }),
    put(16, -2, solid('M-9 0V-40Q-9 -50 0 -50T9 -40V0Z', color, { depth: 4 }), { turn: 46 }),
    solid('M-26 -8Q-26 -22 -12 -22H12Q26 -22 26 -8V8Q26 26 0 26T-26 8Z', color, { depth: 6 }),
    line('M-8 -18V-4M8 -18V-4', 6),
  ],
  open: color => [
    [-54, -20, 14, 48].map(turn => put(0, 0, solid('M-8 0V-36Q-8 -46 0 -46T8 -36V0Z', color, { depth: 4 }), { turn })),
    solid(oval(0, 2, 25, 24), color, { depth: 6 }),
  ],
  ok: color => [
    [6, 30, 54].map((turn, i) => put(4, -4, solid('M-8 0V-40Q-8 -50 0 -50T8 -40V0Z', color, { depth: 4 }), { turn: turn - 4 * i })),
    solid(oval(0, 4, 25, 24), color, { depth: 6 }),
    line('M-20 -6Q-40 -30 -24 -40Q-8 -44 -8 -18', 22), line('M-20 -6Q-40 -30 -24 -40Q-8 -44 -8 -18', 9, color),
  ],
}

/** Elbows and knees point outwards and down; with a `bend` below 0 the other way. */
const bent = ([x1, y1], [x2, y2], given, side) => {
  const [dx, dy] = [x2 - x1, y2 - y1]
  const far = Math.hypot(dx, dy) || 1
  const bend = -dy * side + 0.7 * dx < 0 ? -given : given
  return `M${x1} ${y1}Q${(x1 + x2) / 2 - (dy / far) * bend} ${(y1 + y2) / 2 + (dx / far) * bend} ${x2} ${y2}`
}

const places = { left: [-62, -64], right: [62, -64] }

/**
 * Arms are `{ to: [x, y], hand, turn, bend, hold, layer }`, only the place, or null for none. `hold` lies in the hand, `layer` is 'back',
 * 'body' or 'front' (over the face). Legs are `{ to, turn, bend }`. `sit` is a figure on the ground with its feet in front.
 */
export function figure(cast, {
  left = {}, right = {}, leftLeg = {}, rightLeg = {}, sit = false, lean = 0, hop = 0, squash = 0, tilt = 0, nod = [0, 0], turn = 0,
  front = '', behind = '', lap = '', wear = '', hat = '', back = '', headSize = 1, bare = false, ...face
} = {}) {
  const down = sit ? 34 : 0
  const size = headSize * (cast.headSize ?? 1)
  const arm = (given, side) => {
    if (!given) return { drawn: '' }
    const { to = places[side < 0 ? 'left' : 'right'], hand = 'mitten', turn: wrist = 0, bend, hold = '', over = '', layer, size: handSize = 1 } = Array.isArray(given) ? { to: given } : given
    const from = [side * SHOULDER[0], SHOULDER[1]]
    const reach = Math.hypot(to[0] - from[0], to[1] - from[1])
    const color = cast.sleeve ?? cast.limb
    return {
      // What a hand shows beside the head belongs before it.
      layer: layer ?? (hand !== 'mitten' || to[1] < -150 ? 'front' : 'body'),
      drawn: [
        limb(bent(from, to, bend ?? Math.max(8, 46 - reach / 4), side), 30, color),
        put(to[0], to[1], [hold, put(0, 0, scaled(handSize, () => hands[hand](cast.hand)), { flip: side < 0 }), over], { turn: wrist }),
      ],
    }
  }
  const leg = (given, side) => {
    if (sit && !given.to) return put(side * 50, -12, solid(oval(0, 0, 36, 22), cast.foot ?? cast.hand, { depth: 7 }), { turn: side * -8 })
    const { to = [side * 38, -14], turn: ankle = 0, bend = 0 } = given
    return [
      limb(bent([side * HIP[0], HIP[1]], [to[0], to[1] - 8], bend, side), 34, cast.trousers ?? cast.limb),
      put(to[0] + side * 5, to[1], solid('M-32 4C-34 -26 34 -26 36 4C37 18 28 20 0 20S-32 18 -32 4Z', cast.foot ?? cast.hand, { depth: 6 }), { turn: ankle }),
    ]
  }
  const arms = [arm(left, -1), arm(right, 1)]
  const at = layer => arms.filter(({ layer: own }) => own === layer).map(({ drawn }) => drawn)
  const trunk = cast.body?.({ ...face, sit }) ?? [
    solid('M0 -164C46 -164 78 -112 78 -74C78 -38 48 -20 0 -20S-78 -38 -78 -74C-78 -112 -46 -164 0 -164Z', cast.main, {
      depth: 12,
      on: cast.belly ? fill(oval(-4, -66, 48, 46), cast.belly, 0.85) : '',
    }),
  ]
  const head = put(nod[0], -150 + nod[1], put(0, -104 * size, [cast.head({ ...face, hat }), hat], { size }), { turn: tilt })
  const whole = put(0, -hop, `<g transform="scale(${1 + squash} ${1 - squash})">${[
    behind,
    put(0, down, [
      at('back'),
      cast.behind?.({ ...face, sit }) ?? '', back,
      sit ? '' : [leg(leftLeg, -1), leg(rightLeg, 1)],
      trunk, bare ? '' : (cast.wear?.({ sit }) ?? ''), wear,
    ]),
    sit ? [leg(leftLeg, -1), leg(rightLeg, 1)] : '',
    put(0, down, [lap, at('body'), head, at('front')]),
    front,
  ].flat(9).join('')}</g>`, { turn: lean })
  return turn ? put(0, -170, put(0, 170, whole), { turn }) : whole
}

