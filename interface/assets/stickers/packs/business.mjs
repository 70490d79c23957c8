/*
 * Builds the office stickers as finished drawings while the module loads. `dressed` puts a suit on
 * velmi in place of the ring, `show` hands that figure and a pose to `figure`, and props made here
 * or in `things.mjs` enter through the pose, as `hold`, `over`, `front` or `behind`. Several props
 * are nested arrays, so code that joins them itself has to flatten them first. The result is a map
 * from id to drawing; since no entry is a function, `make.mjs` prints them as still pictures.
 */
import { figure } from '../draw/figure.mjs'
import { box, fill, line, oval, put, scaled, solid } from '../draw/pen.mjs'
import { bill, coin, laptopBack, sparkle, star } from '../draw/things.mjs'
import { dressed } from '../draw/velmi.mjs'

const SUIT = '#4c6397'
/**
 * Shirt, tie, then seam and button, from back to front. The shirt's point at -56 is where the seam
 * begins.
 */
const suit = [
  solid('M-34 -160L0 -56L34 -160Z', '#ffffff', { depth: 3, shade: '#d9d6ea', ink: 7 }), solid('M-11 -140H11L19 -84L0 -62L-19 -84Z', '#ef3f50', { ink: 7, depth: 4 }),
  line('M0 -56V-24', 7), fill(oval(12, -44, 5), '#ffd23f'),
]
/**
 * One colour for body, sleeves and trousers makes them a single suit. `dressed` sets `behind` and
 * `wear` after these values, so neither can be changed from here.
 */
const boss = dressed(suit, { main: SUIT, belly: '', sleeve: SUIT, trousers: SUIT, foot: '#3d3350' })
const show = pose => figure(boss, pose)

const wad = (size = 1) => put(0, 0, [solid(box(-62, -12, 124, 46, 8), '#66b868'), bill(1.05), solid(box(-15, -34, 30, 70, 4), '#fff3d0', { ink: 7, depth: 4 })], { size })
/**
 * The handle goes first: its feet at -36 end just under the case, whose top is at -38.
 */
const briefcase = [line('M-26 -36V-56H26V-36', 22), line('M-26 -36V-56H26V-36', 8, '#8a5a2c'), solid(box(-82, -38, 164, 108, 14), '#b9773e', { on: fill('M-90 4H90V18H-90Z', '#8a5a2c') }), solid(box(-15, -4, 30, 28, 6), '#ffd23f', { ink: 7, depth: 3 })]
/**
 * Bars stand on the axis at 44, so their top is 44 less the height: 78 puts it at -34. The white
 * stroke below the red arrow is 20 wide against 11 and leaves 4.5 on both sides, which sets the
 * arrow off from the bars.
 */
const board = [solid(box(-110, -100, 220, 170, 12), '#ffffff', { shade: '#d5dcec' }), line('M-84 44H84M-84 44V-72', 7, '#b5bfd6'), [[-62, 26, '#ffb443'], [-22, 50, '#4fc3f7'], [18, 78, '#7ed957']].map(([x, height, color]) => solid(box(x, 44 - height, 28, height, 4), color, { ink: 6, depth: 3 })), line('M-76 10L-36 -18L0 -8L74 -66M40 -68H76V-32', 20, '#ffffff'), line('M-76 10L-36 -18L0 -8L74 -66M40 -68H76V-32', 11, '#ef3f50')]
/**
 * The two wheels come last, over body and sill, and reach down to 98. They add another level of
 * arrays, which is why the car sticker flattens before joining.
 */
const car = [
  solid('M-236 10Q-240 -50 -170 -62L-120 -130Q-106 -146 -80 -146H80Q104 -146 118 -130L168 -66Q236 -54 238 6V34Q238 48 222 48H-220Q-236 48 -236 34Z', '#ef4a5c', { depth: 16 }),
  solid('M-134 -62L-98 -118Q-92 -124 -82 -124H-12V-62Z', '#d8f1ff', { ink: 8, depth: 4 }), solid('M12 -62V-124H80Q90 -124 96 -116L136 -62Z', '#d8f1ff', { ink: 8, depth: 4 }),
  line('M0 -60V44M20 -34H50', 8), solid(oval(212, -10, 17, 20), '#ffe27a', { ink: 7, depth: 4 }), solid(box(-240, 18, 480, 26, 12), '#c9d2e3', { depth: 5 }),
  [-132, 134].map(x => [solid(oval(x, 48, 50), '#4a4159', { depth: 6 }), solid(oval(x, 48, 24), '#e3e8f4', { ink: 7, depth: 4 })]),
]
const watch = [solid(box(-24, -84, 48, 168, 12), '#b9773e'), solid(oval(0, 0, 56), '#ffd23f', { depth: 7 }), solid(oval(0, 0, 39), '#ffffff', { ink: 7, depth: 3 }), line('M0 -24V0L17 11', 8), solid(box(54, -9, 14, 18, 4), '#ffd23f', { ink: 7, depth: 3 })]

/**
 * The part before the slash becomes the folder and the whole id the file's path, so renaming a key
 * moves the picture. Ink must stay within 700 units of the origin, or the printer does not measure
 * it. In the car sticker the figure is shrunk to 0.9 and comes first, so the car drawn after it
 * covers the legs.
 */
export const stickers = {
  'business/thumbs-up': show({ eye: 'open', wink: true, mouth: 'grin', tilt: -7, left: { to: [-104, -66], bend: 42 }, right: { to: [144, -128], hand: 'thumb', size: 1.7, turn: 6 }, front: put(-180, -300, sparkle(1)) }),
  'business/chart': show({ eye: 'glasses', mouth: 'grin', tilt: -6, look: [0.5, 0], left: [-84, -52], right: { to: [118, -130], layer: 'front', hold: line('M0 0L30 -36', 13) }, front: put(240, -170, scaled(1.1, () => board)) }),
  'business/cash': show({ eye: 'money', mouth: 'grin', left: { to: [-142, -132], layer: 'front', hold: put(-14, -22, scaled(1.1, () => wad())), turn: -14 }, right: { to: [142, -132], layer: 'front', hold: put(14, -22, scaled(1.1, () => wad())), turn: 14 } }),
  // Under a rain of notes, arms wide.
  'business/money-rain': show({ eye: 'happy', mouth: 'laugh', hop: 18, nod: [0, -4], tilt: 5, left: { to: [-166, -170], hand: 'open', turn: -40, layer: 'front' }, right: { to: [166, -170], hand: 'open', turn: 40, layer: 'front' }, leftLeg: { to: [-64, -20], turn: 20 }, rightLeg: { to: [64, -34], turn: -20 }, behind: [[-190, -330, -20], [-70, -414, 14], [76, -400, -12], [200, -330, 24]].map(([x, y, turn]) => put(x, y, bill(0.95), { turn })), front: [[-200, -50, 24], [206, -60, -20]].map(([x, y, turn]) => put(x, y, bill(0.9), { turn })).concat(put(-130, 10, coin(0.9)), put(126, 10, coin(0.9))) }),
  'business/laptop': show({ sit: true, eye: 'open', mouth: 'flat', brow: 'angry', look: [0, 0.6], tilt: -3, mark: ['sweat'], left: { to: [-112, -50], layer: 'front' }, right: { to: [112, -50], layer: 'front' }, front: put(0, 4, laptopBack('#c9d2e3')) }),
  // Strides off to the next meeting.
  'business/briefcase': show({ lean: 9, eye: 'open', mouth: 'smirk', look: [0.8, 0], left: { to: [-108, -104], layer: 'back' }, right: { to: [118, -74], layer: 'front', hold: put(4, 46, briefcase) }, leftLeg: { to: [-86, -26], turn: 38 }, rightLeg: { to: [72, -20], turn: -12 }, front: line('M-200 -120H-156M-214 -80H-164M-200 -40H-158', 9, '#8fa6c9') }),
  'business/sunglasses': show({ eye: 'shades', mouth: 'smirk', tilt: -10, left: { to: [52, -92], layer: 'front' }, right: { to: [-48, -74], layer: 'front' }, front: [put(190, -300, sparkle(1.2, '#ffffff')), put(-190, -60, star(26))] }),
  'business/car': [put(0, -92, figure(boss, { eye: 'shades', mouth: 'grin', tilt: -5, headSize: 0.86, left: { to: [-150, -190], hand: 'open', turn: -30 }, right: { to: [62, -80], layer: 'back' }, leftLeg: { to: [-30, -50] }, rightLeg: { to: [30, -50] } }), { size: 0.9 }), put(0, -30, car)].flat(9).join(''),
  'business/watch': show({ eye: 'bored', mouth: 'pout', brow: 'angry', look: [-0.6, 0.5], tilt: 6, left: { to: [-136, -130], layer: 'front', over: put(-24, -4, scaled(1.15, () => watch), { turn: 14 }) }, right: { to: [-52, -96], hand: 'point', turn: -66, layer: 'front' }, rightLeg: { to: [62, -30], turn: -30 } }),
}
