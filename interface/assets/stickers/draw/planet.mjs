// Planets with faces, arms and feet. The middle is at (0, 0), the radius 150.
import { face } from './face.mjs'
import { hands } from './figure.mjs'
import { dark, fill, gleam, limb, line, oval, pale, put, scaled, solid } from './pen.mjs'


/**
 * Used only for the disc. Arms, feet, ring and surfaces have their own numbers and do not follow a
 * change here.
 */
const R = 150
/**
 * A dark oval with a smaller, lighter one moved to the lower right, which leaves a shadow at the
 * upper left as in a hollow lit from there. For r = 28 the inner oval is 22.4 by about 17.4, moved
 * by about 4.
 */
const crater = (x, y, r, color) => `${fill(oval(x, y, r, r * 0.82), dark(color, 0.2))}${fill(oval(x + r * 0.14, y + r * 0.16, r * 0.8, r * 0.62), dark(color, 0.08))}`
/**
 * `color` must be the ground colour of the world, as the shades are mixed from it.
 */
const craters = color => [[-96, -86, 27], [-40, -122, 15], [104, -72, 22], [-116, 62, 18], [96, 92, 28], [-34, 124, 20], [126, 6, 12]].map(([x, y, r]) => crater(x, y, r, color)).join('')
/**
 * Spreads its colours evenly down the disc; an empty one keeps its place and lets the ground show.
 */
const bands = (...colors) => colors.map((color, i) => {
  // Five colours are 54 apart, so the bands start at -130, -76, -22, 32 and 86.
  const y = -130 + (270 / colors.length) * i
  return color ? fill(`M-160 ${y}Q-80 ${y + 16} 0 ${y + 6}T160 ${y}V${y + 26}Q80 ${y + 44} 0 ${y + 32}T-160 ${y + 26}Z`, color) : ''
}).join('')
/**
 * The shapes run past the edge of the disc, and `planet` cuts them off there by painting them
 * through `on`.
 */
const land = (water, color) => [
  'M-150 -60C-110 -130 -70 -150 -20 -140C-10 -110 -60 -104 -56 -80C-70 -50 -120 -40 -150 -20Z', 'M50 -150C110 -130 150 -70 150 -30C120 -20 100 -50 90 -80C60 -84 40 -110 50 -150Z',
  'M-140 60C-110 50 -90 76 -96 100C-80 120 -60 130 -64 156H-150Z', 'M70 96C100 70 140 70 150 60L120 150H40C30 120 50 110 70 96Z',
].map(d => fill(d, color)).join('')

/** Colour and surface. */
const worlds = {
  saturn: ['#ffdf9e', bands('#f7c77a', '', '#f9d28b', '', '#f2bd70'), '#e9a8ff'],
  moon: ['#dfe3f0', craters('#dfe3f0')],
  mars: ['#f4694d', craters('#f4694d')],
  earth: ['#56b4f5', land('', '#74cf6c')],
  deadEarth: ['#7d9f9a', land('', '#a9c46c')],
  jupiter: ['#f3c199', bands('#dd9468', '', '#e5a679', '', '#d58a5f') + fill(oval(86, 92, 34, 20), '#d96a4a')],
  venus: ['#ffc7a6', bands('#ffb38f', '#ffd8bf', '', '#ffab94', '#ffd3b6')],
  neptune: ['#5b8cff', bands('#4a76ee', '', '#79a4ff', '', '#4a76ee')],
  uranus: ['#8be5df', bands('#a9f1ea', '', '#74d6d2', '', '#a9f1ea')],
  mercury: ['#c4a995', craters('#c4a995')],
  violet: ['#b79af0', bands('#a183e0', '', '#c8b0f7', '', '#9a7bdc')],
  white: ['#f3f6ff', ''],
  night: ['#4a58b8', [[-100, -60], [-60, -110], [60, -116], [110, -40], [-116, 40], [96, 84], [-50, 116], [30, 124]].map(([x, y], i) => put(x, y, fill('M0 -14L4 -4L14 0L4 4L0 14L-4 4L-14 0L-4 -4Z', '#ffe38a'), { size: i % 2 ? 1 : 0.7 })).join('')],
  green: ['#6fc97c', bands('#5bb76b', '', '#86d890', '', '#5bb76b')],
  pumpkin: ['#ff9a36', [-104, -54, 54, 104].map(x => line(`M${x * 0.55} -150Q${x * 1.6} 0 ${x * 0.55} 150`, 8, '#e87a1e')).join('')],
  disco: ['#c3cdf0', [...Array(10).keys()].flatMap(row => [...Array(10).keys()].map(i => fill(`M${-146 + 30 * i} ${-146 + 30 * row}h25v25h-25Z`, ['#dfe6ff', '#a9b6e6', '#f7c2ef', '#b2f0ee', '#93a2dc'][(row * 3 + i * 7) % 5]))).join('')],
}

/**
 * Returns the far half of the ring, then the near one. They differ only in the sweep flag: 1 runs
 * over the top, 0 along the bottom. `planet` relies on this order to paint the disc between them.
 */
const halves = (tilt, color, ry, y) => {
  const rx = 222
  // The same arc three times: ink 36 wide, colour 20 wide on it, which leaves 8 of ink on each
  // side, and a thin dark groove in the middle.
  const ring = d => `${line(d, 36)}${line(d, 20, color)}${line(d, 5, dark(color, 0.2))}`
  return [
    put(0, y, ring(`M${-rx} 0A${rx} ${ry} 0 0 1 ${rx} 0`), { turn: tilt }),
    put(0, y, ring(`M${-rx} 0A${rx} ${ry} 0 0 0 ${rx} 0`), { turn: tilt }),
  ]
}

/** `ring` is its colour; `world` one of the above. Hats sit where those of `clothes` expect a head. */
export function planet({
  world, ring, ringTilt = -10, ringWidth = 38, ringAt = 76, tilt = 0, left = {}, right = {}, feet = true, hat = '', front = '', behind = '', over = '', on = '', low = 44, ...look
}) {
  // `world` has no default and must be a key of `worlds`, or taking the pair apart throws.
  const [color, surface] = worlds[world]
  const [back, fore] = ring ? halves(ringTilt, ring, ringWidth, ringAt) : ['', '']
  // Takes the same kind of arm as `figure`, with a bare array as the place, but null is not
  // allowed here. `over` is renamed because the planet has an `over` of its own.
  const arm = (given, side) => {
    const { to = [side * 176, 84], hand = 'mitten', turn = 0, hold = '', over: held = '', size = 1, layer = 'front' } = Array.isArray(given) ? { to: given } : given
    const from = [side * 132, 50]
    // Control point of the curve, pushed 14 outwards and 18 down from halfway. For the default
    // right arm, from [132, 50] to [176, 84], it is [168, 85].
    const middle = [(from[0] + to[0]) / 2 + side * 14, (from[1] + to[1]) / 2 + 18]
    // Points put into the path as arrays become "x,y", which SVG reads as a pair. The hand is
    // passed as a function so that `scaled` can set the ink width before it is drawn. Only the
    // hand is flipped; what it holds just turns with the wrist.
    return { layer, drawn: [limb(`M${from}Q${middle} ${to}`, 24, color), put(to[0], to[1], [hold, put(0, 0, scaled(size, () => hands[hand](pale(color, 0.25))), { flip: side < 0 }), held], { turn })] }
  }
  const arms = [arm(left, -1), arm(right, 1)]
  // Asked for 'back' and 'front' only, so an arm with another `layer` is not drawn.
  const at = layer => arms.filter(one => one.layer === layer).map(({ drawn }) => drawn)
  // The far half of the ring lies under the disc, the near half over face and hat, and front arms
  // over that. With a ring lower than 50 the face moves up from 4 to -26 to stay clear of it.
  // `tilt` turns everything about the planet's middle.
  return put(0, 0, [
    behind, at('back'), back,
    feet ? [-1, 1].map(side => [limb(`M${side * 56} 120L${side * 60} 168`, 24, color), solid(`M${side * 66 - 32} 186Q${side * 66 - 32} 158 ${side * 66} 158T${side * 66 + 32} 186Z`, pale(color, 0.25), { depth: 5 })]) : '',
    put(0, 0, solid(oval(0, 0, R), color, { depth: 18, on: [surface, on] }), {}),
    gleam(-76, -96, 34, 15, -38, 0.65),
    put(0, ring && ringAt > 50 ? -26 : 4, face({ gap: 56, low, ...look })),
    over, hat ? put(0, -26, hat) : '', fore, at('front'), front,
  ], { turn: tilt })
}
