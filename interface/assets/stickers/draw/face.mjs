// Faces: eyes, brows and mouth by name, about the middle between the eyes.
import { fill, INK, line, oval, put, solid, starOf, within } from './pen.mjs'
import { heart } from './things.mjs'

/**
 * A filled oval without ink around it; leaving out `ry` gives a circle.
 */
const disc = (x, y, rx, ry = rx, color = INK) => fill(oval(x, y, rx, ry), color)

/** One eye about (0, 0); `side` is -1 for the left one, `look` where it looks, from -1 to 1. */
const eyes = {
  none: () => '',
  // The large highlight follows `look` by up to 4, the small one by up to 3 and only sideways.
  // Eight-digit colours carry their own opacity and are passed straight to `fill`, not to the
  // mixing functions.
  open: (side, [x, y]) => disc(0, 0, 19, 24) + disc(6 + 4 * x, -9 + 4 * y, 7, 8, '#fff') + disc(-5 + 3 * x, 10, 3.5, 3.5, '#ffffffaa'),
  big: (side, [x, y]) => disc(0, 0, 30, 34) + disc(9 + 3 * x, -12 + 3 * y, 11, 12, '#fff') + disc(-9, 13, 6, 6, '#fff') + disc(9, 16, 3.5, 3.5, '#ffffffbb'),
  // At a full look to the right the pupil's centre is at 14 and its edge at 26, still inside the
  // white of 29. A larger pupil or shift would need a larger white.
  white: (side, [x, y]) => `${solid(oval(0, 0, 29, 33), '#ffffff', { depth: 4, shade: '#dcd5e4', ink: 8 })}${disc(14 * x, 15 * y, 12, 13)}${disc(14 * x + 4, 15 * y - 5, 4, 4, '#fff')}`,
  // Does not follow `look`: the pupil stays in the middle.
  tiny: () => `${solid(oval(0, 0, 32, 37), '#ffffff', { depth: 4, shade: '#dcd5e4', ink: 8 })}${disc(0, 0, 7)}`,
  dot: () => disc(0, 0, 10, 11),
  // The slit is 7 wide to each side and moves by 11, so it reaches 18 at most within the 29 of the
  // eye.
  glow: (side, [x, y]) => `${solid(oval(0, 0, 29, 32), '#ffe14d', { depth: 4, shade: '#e9b53a', ink: 8 })}${disc(11 * x, 8 * y, 7, 20)}${disc(11 * x + 6, 8 * y - 12, 5, 5, '#fff')}`,
  // Also stands in for the right eye when `face` gets `wink`.
  happy: () => line('M-23 9Q0 -27 23 9', 11),
  shut: () => line('M-23 -5Q0 20 23 -5', 11),
  // The second stroke is a lash at the outer corner, which `side` moves to the left or the right.
  calm: side => `${line('M-23 -3Q0 17 23 -3', 10)}${line(`M${side * 20} 0L${side * 31} 6`, 8)}`,
  // The point of the angle faces the nose: for the right eye it lies at x = -18, with the open
  // ends at 22.
  squeeze: side => line(`M${side * 22} -20L${-side * 18} 0L${side * 22} 20`, 11),
  // The clip cuts off all above y = -2, and the lid line is drawn after it to cover the cut. Only
  // the sideways part of `look` counts.
  bored: (side, [x]) => `${within('M-34 -2H34V40H-34Z', solid(oval(0, 0, 27, 29), '#ffffff', { depth: 3, shade: '#dcd5e4', ink: 8 }), disc(11 * x, 4, 12, 13))}${line('M-31 -3H31', 11)}`,
  // Cut off under a straight lid, then turned by 9 degrees towards the outside, so the outer
  // corners sink on both sides.
  sly: (side, [x]) => put(0, 0, `${within('M-34 -4H34V40H-34Z', disc(0, 0, 20, 24), disc(7 + 4 * x, 4, 6, 6, '#fff'))}${line('M-27 -5H27', 11)}`, { turn: side * 9 }),
  // Clip and lid line share one slope, falling towards the nose. At x = 26 the left eye's clip
  // edge is at about y = 1.7 and the line ends at 2; change both together or a gap opens between
  // lid and eye.
  angry: (side, [x]) => within(side < 0 ? 'M-40 -28L40 8V50H-40Z' : 'M40 -28L-40 8V50H40Z', disc(0, 2, 20, 25), disc(6 + 4 * x, 4, 6, 6, '#fff')) + line(side < 0 ? 'M-30 -24L26 2' : 'M30 -24L-26 2', 12),
  worn: (side, [x, y]) => `${disc(0, 4, 18, 19)}${disc(6 + 3 * x, -2 + 3 * y, 6, 6, '#fff')}${line(`M${side * 28} 2Q${side * 6} -22 ${-side * 24} -20`, 9)}`,
  heart: () => put(0, 2, heart(2.6)),
  star: () => put(0, 0, solid(starOf(0, 0, 34, 0.52), '#ffd23f', { ink: 7, depth: 5 })),
  // Takes no `side`, so both spirals wind the same way.
  dizzy: () => line('M2 2C6 -4 -8 -8 -9 3C-9 16 14 16 16 0C17 -20 -18 -24 -23 0C-26 20 -8 28 4 27', 7),
  cross: () => line('M-17 -17L17 17M17 -17L-17 17', 11),
  money: () => put(0, 0, [solid(oval(0, 0, 30, 32), '#7ccf7a', { ink: 7, depth: 5 }), line('M11 -11Q0 -20 -9 -11Q-14 0 0 1Q14 3 9 12Q0 20 -11 11M0 -23V23', 6, '#24632f')]),
}
/** Drawn for both eyes at once. */
const overBoth = {
  // One shape across both eyes, its width growing with `gap`: at 50 the top edge runs from -102 to
  // 102. The same outline is written twice, once filled and once inked, and both must change
  // together.
  shades: gap => `${fill(`M${-gap - 52} -30H${gap + 52}L${gap + 42} 16Q${gap + 4} 44 ${gap - 30} 18L15 -12H-15L${30 - gap} 18Q${-gap - 4} 44 ${-gap - 42} 16Z`, '#241f30')}${line(`M${-gap - 52} -30H${gap + 52}L${gap + 42} 16Q${gap + 4} 44 ${gap - 30} 18L15 -12H-15L${30 - gap} 18Q${-gap - 4} 44 ${-gap - 42} 16Z`, 7)}${line(`M${-gap - 28} -16L${-gap - 6} 14M${-gap - 4} -16L${-gap + 8} 2M${gap - 14} -16L${gap + 8} 14M${gap + 10} -16L${gap + 22} 2`, 7, '#ffffff88')}`,
  loveGlasses: gap => `${line('M-16 -4Q0 -14 16 -4', 9)}${put(-gap, 4, heart(4.6, '#ff4d7d'))}${put(gap, 4, heart(4.6, '#ff4d7d'))}`,
  // The bridge starts and ends where the lenses do: with `gap` 50 and a lens radius of 38 it runs
  // from -12 to 12.
  glasses: gap => [-gap, gap].map(x => `${fill(oval(x, 0, 38, 36), '#d8f1ff', 0.55)}${disc(x, 2, 13, 16)}${disc(x + 4, -4, 5, 5, '#fff')}${line(oval(x, 0, 38, 36), 9)}`).join('') + line(`M${38 - gap} -4Q0 -16 ${gap - 38} -4`, 9),
  // The bridge has a fixed width and is drawn first, so the stars lie over its ends.
  starGlasses: gap => `${line('M-16 -4Q0 -12 16 -4', 9)}${[-gap, gap].map(x => solid(starOf(x, 2, 52, 0.6), '#ff5fa2', { ink: 8, depth: 6 }) + line(`M${x - 14} -8L${x - 4} 12`, 6, '#ffffffbb')).join('')}`,
}

/**
 * Must stay above `mouths`, which uses this colour and `hollow` while the module loads.
 */
const TONGUE = '#ff8fa6'
/**
 * An open mouth: dark inside, then the parts cut off at its outline, then ink over the cut edge.
 * Tongues are centred on the lower lip, so in `grin` only the upper half of the oval at y = 42
 * shows.
 */
const hollow = (d, ...on) => `${fill(d, '#8e2746')}${within(d, ...on)}${line(d, 8)}`
/**
 * Finished strings, not functions as with the eyes: their ink width and clip ids are fixed at
 * load, and `scaled` cannot change them. `face` places them at `low`. An unknown name draws no
 * mouth, while an unknown eye or brow throws.
 */
const mouths = {
  none: '',
  smile: line('M-24 -2Q0 24 24 -2', 9),
  small: line('M-12 0Q0 12 12 0', 9),
  cat: line('M-26 -4Q-13 15 0 0Q13 15 26 -4', 9),
  grin: hollow('M-38 -8Q0 4 38 -8Q36 42 0 42T-38 -8Z', fill(oval(0, 42, 22, 18), TONGUE)),
  laugh: hollow('M-46 -12Q0 2 46 -12Q46 54 0 54T-46 -12Z', fill('M-48 -16H48V4H-48Z', '#fff'), fill(oval(0, 54, 28, 22), TONGUE)),
  sad: line('M-24 16Q0 -12 24 16', 9),
  flat: line('M-22 4H22', 9),
  slant: line('M-22 10Q0 8 22 -4', 9),
  smirk: line('M-20 6Q8 16 28 -10M24 -14Q31 -12 33 -6', 9),
  gasp: hollow(oval(0, 14, 17, 23), fill(oval(0, 36, 16, 12), TONGUE)),
  yell: hollow('M0 -18C34 -18 40 14 36 38Q32 58 0 58T-36 38C-40 14 -34 -18 0 -18Z', fill(oval(0, 58, 30, 24), TONGUE)),
  o: hollow(oval(0, 6, 10, 12)),
  kiss: line('M-6 -12Q18 -6 0 3Q18 10 -6 20', 9),
  wavy: line('M-36 6Q-26 -10 -13 6T13 6T37 2', 9),
  teeth: `${solid('M-34 -8H34Q40 -8 38 4Q36 26 22 26H-22Q-36 26 -38 4Q-40 -8 -34 -8Z', '#ffffff', { ink: 8, depth: 4, shade: '#d9d3e2' })}${line('M-36 9H36M-13 -7V25M12 -7V25', 5)}`,
  tongue: `${solid('M-14 6V26Q-14 44 4 44T20 26V4Z', TONGUE, { ink: 8, depth: 4 })}${line('M3 10V28', 5, '#d95f7d')}${line('M-30 -4Q0 20 30 -4', 9)}`,
  fangs: `${hollow('M-40 -8Q0 6 40 -8Q36 40 0 40T-40 -8Z', fill(oval(0, 42, 22, 16), TONGUE), fill('M-30 -8L-20 18L-10 -4ZM30 -8L20 18L10 -4Z', '#fff'))}`,
  smallFangs: `${fill('M-18 4L-11 22L-4 8ZM18 4L11 22L4 8Z', '#fff')}${line('M-18 4L-11 22L-4 8M18 4L11 22L4 8', 6)}${line('M-30 -6Q0 18 30 -6', 9)}`,
  pout: line('M-14 10Q0 -8 14 10M-9 20Q0 15 9 20', 9),
  drool: `${line('M-20 0Q0 16 20 0', 9)}${solid('M15 6Q30 30 20 38Q6 40 8 24Z', '#8fd3ff', { ink: 6, depth: 3 })}`,
  full: `${line('M-20 2Q0 12 20 2', 9)}`,
  whistle: hollow(oval(8, 4, 8, 9)),
  zigzag: line('M-32 8L-18 -6L-6 8L6 -6L18 8L32 -6', 9),
}

/**
 * Drawn about a point 46 above each eye. Multiplying by `side` puts a number on the outer half, by
 * `-side` on the inner one.
 */
const brows = {
  none: () => '',
  // The outer end is 20 higher than the inner one; `sad` slopes the other way.
  angry: side => line(`M${side * 26} -12L${-side * 18} 8`, 11),
  sad: side => line(`M${side * 24} 6Q${side * 4} -12 ${-side * 20} -10`, 9),
  up: () => line('M-18 2Q0 -12 18 2', 9),
  // The right brow arches while the left lies flat and 12 below its middle line.
  one: side => (side > 0 ? line('M-20 -6Q2 -24 22 -8', 10) : line('M-20 12H20', 10)),
  flat: () => line('M-20 2H20', 10),
}

/** Tears that run, a drop of sweat, a vein of anger and the like, in places of the face. */
const marks = {
  // The streams start at y = 22, just inside the lower edge of the `open` eye at 24, so they seem
  // to come out from under it.
  tears: gap => [-gap, gap].map(x => solid(`M${x - 11} 22Q${x - 20} 66 ${x - 13} 104Q${x} 116 ${x + 13} 104Q${x + 20} 66 ${x + 11} 22Z`, '#7fd0ff', { ink: 6, depth: 5 })).join(''),
  // Falls only under the right eye, since `gap` is used with one sign.
  tear: gap => solid(`M${gap + 14} 26C${gap + 28} 46 ${gap + 34} 54 ${gap + 28} 66A16 16 0 0 1 ${gap + 2} 62C${gap} 50 ${gap + 8} 42 ${gap + 14} 26Z`, '#7fd0ff', { ink: 6, depth: 4 }),
  sweat: gap => solid(`M${gap + 62} -92C${gap + 76} -70 ${gap + 84} -60 ${gap + 78} -48A17 17 0 0 1 ${gap + 48} -52C${gap + 46} -64 ${gap + 56} -74 ${gap + 62} -92Z`, '#7fd0ff', { ink: 6, depth: 4 }),
  vein: gap => put(gap + 30, -82, line('M-7 -22V-7H-22M7 -22V-7H22M-7 22V7H-22M7 22V7H22', 9, '#e2344d')),
  // Five strokes spread from eye to eye. The middle one ends at y = -58 and the outer two at -50,
  // which follows the curve of the forehead.
  gloom: gap => [-1, -0.5, 0, 0.5, 1].map(x => line(`M${x * gap} -92V${-58 + 8 * Math.abs(x)}`, 6, '#5b4a8a88')).join(''),
  // Three slanted strokes on each side about `gap` + 42, the same centre as the cheeks, joined
  // into one path.
  blush: gap => [-1, 1].map(side => line([-14, 0, 14].map(x => `M${side * (gap + 42) + x + 5} 34L${side * (gap + 42) + x - 5} 52`).join(''), 6, '#e8496a')).join(''),
}

/**
 * The eyes that `blink` presses flat. Those not listed keep their height, whatever `blink` is.
 */
const LIDS = ['open', 'big', 'white', 'bored', 'sly', 'worn']

/** `gap`: from the nose to an eye. `wink` shuts the right eye. */
export function face({ eye = 'open', mouth = 'smile', brow = 'none', look = [0, 0], gap = 50, low = 46, wink = false, blink = 1, cheek = '#ff6f86', mark = [], mouthSize = 1, eyeSize = 1, nose = '', on = '' } = {}) {
  const [x, y] = look
  // Calls `draw` with -1 and then 1 and places the results at both eyes. Nothing is flipped:
  // highlights stay on the same side in both, and a shape that should mirror has to use `side`
  // itself.
  const both = draw => [-1, 1].map(side => put(side * gap, 0, draw(side))).join('')
  // Names in `overBoth` win and get only `gap`, so `wink`, `blink` and `eyeSize` do nothing there.
  // Otherwise each eye is scaled about its own middle, so a `blink` of 0.1 leaves a tenth of the
  // height without moving the eye.
  const seen = overBoth[eye]
    ? overBoth[eye](gap)
    : both(side => `<g transform="scale(${eyeSize} ${eyeSize * (LIDS.includes(eye) ? blink : 1)})">${eyes[wink && side > 0 ? 'happy' : eye](side, look)}</g>`)
  // Order is depth: cheeks and gloom lie under the features, the other marks over them, and `on`
  // above all. The mouth moves further than the rest, so at `look` [1, 1] it shifts by 18 and 13
  // while the eyes shift by 14 and 10. `mark` must be an array, because it is filtered.
  return put(14 * x, 10 * y, [
    cheek ? [-1, 1].map(side => fill(oval(side * (gap + 42), 42, 24, 14), cheek, 0.42)) : '',
    mark.includes('gloom') ? marks.gloom(gap) : '',
    nose,
    put(4 * x, low + 3 * y, mouths[mouth], { size: mouthSize }),
    seen,
    both(side => put(0, -46, brows[brow](side))),
    mark.filter(name => name !== 'gloom').map(name => marks[name](gap)),
    on,
  ])
}

