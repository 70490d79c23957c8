// A coffee cup with a face, arms and feet. The middle is at (0, 0); the rim is at -118, the bottom at 130.
import { face } from './face.mjs'
import { hands } from './figure.mjs'
import { fill, gleam, limb, line, oval, pale, put, scaled, solid } from './pen.mjs'

const BODY = 'M-132 -118H132L120 66Q114 132 50 132H-50Q-114 132 -120 66Z'

export function cup({ color = '#fff1dc', stripe = '#e0955a', coffee = '#7a4a2e', tilt = 0, left = {}, right = {}, feet = true, behind = '', over = '', front = '', top = '', low = 44, arms = color, ...look }) {
  // A bare [x, y] stands for an object with only that target. For the right arm to [200, 0], the
  // curve's middle point is 159 + 20 = 179 across and 12 + 20 = 32 down, so the elbow points
  // outwards and sags.
  const arm = (given, side) => {
    const { to = [side * 172, 70], hand = 'mitten', turn = 0, hold = '', size = 1, layer = 'front', bend = 20 } = Array.isArray(given) ? { to: given } : given
    const from = [side * 118, 24]
    const middle = [(from[0] + to[0]) / 2 + side * bend, (from[1] + to[1]) / 2 + bend]
    // What is held is drawn before the hand, so the fingers lie over it. Both turn together, but
    // only the hand is mirrored on the left.
    return { layer, drawn: [limb(`M${from}Q${middle} ${to}`, 22, arms), put(to[0], to[1], [hold, put(0, 0, scaled(size, () => hands[hand](pale(color, 0.2))), { flip: side < 0 })], { turn })] }
  }
  const both = [arm(left, -1), arm(right, 1)]
  // An arm with a layer other than back or front is not drawn.
  const at = layer => both.filter(one => one.layer === layer).map(({ drawn }) => drawn)
  // The handle goes before the body, which hides its two ends. Without coffee the opening gets a
  // plain inner colour.
  return put(0, 0, [
    behind, at('back'),
    line('M118 -60C196 -76 206 50 112 56', 48), line('M118 -60C196 -76 206 50 112 56', 29, color),
    feet ? [-1, 1].map(side => [limb(`M${side * 48} 116V152`, 22, arms), solid(`M${side * 54 - 30} 172Q${side * 54 - 30} 146 ${side * 54} 146T${side * 54 + 30} 172Z`, stripe, { depth: 4 })]) : '',
    solid(BODY, color, { depth: 16, on: fill('M-150 92H150V150H-150Z', stripe) }), gleam(-98, -44, 9, 34, 4, 0.7),
    solid(oval(0, -118, 132, 30), pale(color, 0.5), { depth: 0 }), coffee ? solid(oval(0, -114, 110, 20), coffee, { ink: 7, depth: 4 }) : solid(oval(0, -114, 110, 20), '#c9ad93', { ink: 7, depth: -6 }),
    top, put(0, -10, face({ gap: 52, low, ...look })), over, at('front'), front,
  ], { turn: tilt })
}
