// Things that more than one pack holds, wears or has flying about. Each is about (0, 0), which is where a hand grips it.
import { box, fill, gleam, INK, line, mix, oval, pale, put, scaled, solid, starOf } from './pen.mjs'

/**
 * Spans -10 to 10 across, so the default scale of 4 gives a heart 80 wide. `heart` divides ink and
 * depth by that scale beforehand: 8 / 4 = 2 comes out as 8 again. The highlight's 1.3 is not
 * divided and grows with the heart.
 */
const HEART = 'M0 9C-8 3 -10 -0.5 -10 -3.7 -10 -6.8 -7.6 -8.8 -4.9 -8.8 -3 -8.8 -1 -7.7 0 -6 1 -7.7 3 -8.8 4.9 -8.8 7.6 -8.8 10 -6.8 10 -3.7 10 -0.5 8 3 0 9Z'
/** `size` is a tenth of half its width. */
export const heart = (size = 4, color = '#ff4d6d') =>
  `<g transform="scale(${size})">${solid(HEART, color, { ink: 8 / size, depth: 9 / size / 2 })}${line('M-6.6 -3.6Q-6.6 -5.8 -4.6 -5.9', 1.3, '#ffffffcc')}</g>`
export const drop = (size = 1) => put(0, 0, solid('M0 -28C10 -10 17 0 17 10A17 17 0 0 1 -17 10C-17 0 -10 -10 0 -28Z', '#7fd0ff', { ink: 7, depth: 5 }), { size })
export const sparkle = (size = 1, color = '#ffd23f') =>
  put(0, 0, solid('M0 -30Q4 -4 30 0Q4 4 0 30Q-4 4 -30 0Q-4 -4 0 -30Z', color, { ink: 7, depth: 3 }), { size })
export const star = (r = 34, color = '#ffd23f') => solid(starOf(0, 0, r, 0.54), color, { ink: 8, depth: 6 })
/**
 * `flick` stretches the flame by replacing the text `scale(1 1)` in what `put` returns. If `put`
 * wrote its unscaled transform differently, nothing would match and the flame would stand still.
 * The foot is at y 0 and stays in place, while a flick of 1 gives 0.94 of the width and 1.1 of the
 * height, moving the tip from -196 to about -216.
 */
export const flame = (flick = 0, size = 1) => scaled(size, () => put(0, 0, [
  solid('M0 0C-62 -8 -72 -66 -34 -112C-30 -88 -14 -86 -12 -110C-8 -142 -16 -166 0 -196C14 -150 66 -116 62 -60C58 -24 34 0 0 0Z', '#ff8126', { shade: '#ec4a2a' }),
  fill('M2 -10C-30 -20 -34 -56 -6 -90C0 -66 20 -70 28 -46C30 -24 20 -12 2 -10Z', '#ffd93b'),
  fill('M2 -12C-14 -18 -14 -38 0 -54C4 -40 14 -40 14 -28C14 -18 10 -13 2 -12Z', '#fff6c9'),
]).replace('scale(1 1)', `scale(${1 - flick * 0.06} ${1 + flick * 0.1})`))
/** Short strokes that fly off a clap, a knock or a surprise. */
export const rays = (from = 46, to = 68, angles = [-70, -35, 0, 35, 70], color = '#ffa726') =>
  angles.map(turn => put(0, 0, line(`M0 ${-from}V${-to}`, 10, color), { turn })).join('')
/**
 * Each letter is stroked twice, 22 wide and then 10 wide in the paler colour, which leaves a
 * border of 6 on both sides. In the other order the wide stroke would cover the colour. Several
 * things below are built this way.
 */
export const zzz = (size = 1, color = '#5b7cff') => put(0, 0, [[0, 0, 1.25], [44, -46, 0.9], [76, -80, 0.62]].map(([x, y, scale]) =>
  put(x, y, [line('M-18 -20H18L-18 20H18', 22), line('M-18 -20H18L-18 20H18', 10, pale(color, 0.3))], { size: scale, turn: 8 })), { size })
/**
 * The coloured stroke comes after the heads, so stem and heads run into each other without a
 * border where they meet.
 */
export const note = (color = '#7a5cff', size = 1) => put(0, 0, [
  line('M-18 24V-34L30 -44V14M-18 -18L30 -28', 19), solid(oval(-28, 26, 16, 12), color, { ink: 8, depth: 4 }), solid(oval(20, 16, 16, 12), color, { ink: 8, depth: 4 }),
  line('M-18 24V-34L30 -44V14M-18 -18L30 -28', 8, color),
], { size })
const PARTY = ['#ff5d7e', '#ffc93c', '#4fc3f7', '#7ed957', '#a77bff']
/** Paper flying about, at fixed places around the middle. */
export const confetti = (radius = 210, count = 14, from = 180, to = 360) => Array.from({ length: count }, (_, i) => {
  // The first piece sits exactly at `from` and the last at `to`, so `count` must be at least 2, as
  // 1 would divide by zero. Since y grows downwards, 270 degrees points up and the default range
  // is the upper half.
  const angle = ((from + ((to - from) * i) / (count - 1)) * Math.PI) / 180
  const far = radius * (i % 2 ? 1 : 0.86)
  // 5 is the length of `PARTY` and has to change with it.
  const color = PARTY[i % 5]
  // Each third piece is round, the others are slips. Turn and colour come from the index, not from
  // chance, so repeated calls give the same paper, frame after frame.
  return put(far * Math.cos(angle), far * Math.sin(angle), i % 3 ? solid(box(-8, -12, 16, 24, 4), color, { ink: 6, depth: 3 }) : solid(oval(0, 0, 10), color, { ink: 6, depth: 3 }), { turn: i * 47 })
}).join('')
export const question = (color = '#5b7cff', size = 1) => put(0, 0, [
  line('M-24 -34Q-24 -62 2 -62T28 -36Q28 -18 4 -6V10M4 38V39', 38), line('M-24 -34Q-24 -62 2 -62T28 -36Q28 -18 4 -6V10M4 38V39', 20, color),
], { size })
export const bang = (color = '#ff4d5e', size = 1) => put(0, 0, [line('M0 -56V2M0 34V35', 33), line('M0 -56V2M0 34V35', 16, color)], { size })
export const cloud = (color = '#e9eef7') => solid('M-64 24C-92 24 -92 -14 -62 -16C-60 -50 -12 -56 2 -30C20 -50 60 -36 54 -8C84 -8 84 24 58 24Z', color, { shade: mix(color, '#7f8db0', 0.35) })
/**
 * The corners lie 10 from the axes and half of 22 is 11, so the wide strokes meet and fill the
 * gaps between the coloured ones.
 */
export const anger = () => put(0, 0, [line('M-10 -32V-10H-32M10 -32V-10H32M-10 32V10H-32M10 32V10H32', 22), line('M-10 -32V-10H-32M10 -32V-10H32M-10 32V10H-32M10 32V10H32', 10, '#ff4d5e')])
export const steam = (color = '#ffffff') => [-22, 4, 30].map((x, i) => line(`M${x} 0Q${x - 16} -16 ${x} -32T${x} ${-58 - 8 * (i % 2)}`, 17) + line(`M${x} 0Q${x - 16} -16 ${x} -32T${x} ${-58 - 8 * (i % 2)}`, 8, color)).join('')

/**
 * The handle's ends at 34 and 32 lie inside the body's edge at 40 and are covered by it. `on`
 * comes before the coffee, which therefore overlaps anything placed near the rim.
 */
export const mug = (color = '#ff6b6b', on = '') => [
  line('M34 -18Q66 -20 62 6T32 24', 24), line('M34 -18Q66 -20 62 6T32 24', 8, color),
  solid('M-40 -40H40V24Q40 46 18 46H-18Q-40 46 -40 24Z', color), on, solid(oval(0, -40, 40, 11), '#6b3f2a', { ink: 8, depth: 4 }),
].join('')
/**
 * The ribbon runs past the box, from -40 to 60 against -34 to 54, so no gap shows at its edges.
 * The lid overlaps the box by 12 and has to come after it.
 */
export const gift = (color = '#ff5d6c', ribbon = '#ffd23f', size = 1) => put(0, 0, [
  solid(box(-56, -34, 112, 88, 8), color, { on: fill('M-13 -40H13V60H-13Z', ribbon) }),
  solid(box(-66, -56, 132, 34, 8), color, { on: fill('M-14 -60H14V-20H-14Z', ribbon), depth: 6 }),
  solid('M0 -58C-14 -100 -62 -98 -54 -72C-50 -58 -20 -56 0 -58C20 -56 50 -58 54 -72C62 -98 14 -100 0 -58Z', ribbon, { depth: 6 }),
  solid(oval(0, -62, 13, 12), ribbon, { depth: 4 }),
], { size })
/**
 * The bite is at the upper right and the five chips keep clear of it, so both outlines can share
 * them.
 */
export const cookie = (size = 1, bite = true) => put(0, 0, [
  solid(bite ? 'M-46 0A46 46 0 1 0 46 4Q26 8 24 -10Q4 -12 10 -30Q-2 -36 2 -46A46 46 0 0 0 -46 0Z' : oval(0, 0, 46), '#e3a55c', {
    on: [[-20, -14], [-4, 14], [18, 22], [-24, 20], [-8, -30]].map(([x, y]) => fill(oval(x, y, 7.5), '#6b3a22')).join(''),
  }),
], { size })
export const partyHat = (color = '#7a5cff', dots = '#ffd23f') => [
  solid('M-44 10Q0 26 44 10L4 -96Q0 -102 -4 -96Z', color, { on: [[-16, -8], [16, -4], [0, -40], [-2, -72], [24, -26]].map(([x, y]) => fill(oval(x, y, 8), dots)).join('') }),
  solid(starOf(0, -100, 20, 0.6), '#ff5d7e', { ink: 7, depth: 4 }),
].join('')
/**
 * Both fans run from 200 to 340 degrees, so the paper flies upwards only: seven pieces near, eight
 * further out.
 */
export const popper = () => [
  solid('M-20 50L-36 -30Q0 -48 36 -30L20 50Q0 60 -20 50Z', '#ffb52e', { on: fill('M-40 -6L40 -26V-6L-40 16ZM-40 34L40 14V34L-40 56Z', '#ff5d7e') }),
  solid(oval(0, -33, 36, 11), '#8e4a1f', { ink: 7, depth: 3 }),
  put(0, -70, confetti(40, 7, 200, 340)), put(0, -80, confetti(78, 8, 200, 340)),
].join('')
/**
 * `on` is drawn after the dark screen and before the base. It has to stay within -72 to 72 across
 * and -98 to -14 down to lie on the screen.
 */
export const laptop = (color = '#c9d2e3', on = '') => [
  solid(box(-86, -112, 172, 112, 12), color), solid(box(-72, -98, 144, 84, 6), '#39435e', { ink: 6, depth: 0 }), on, solid('M-104 0H104L112 16Q112 24 102 24H-102Q-112 24 -112 16Z', pale(color, 0.3), { depth: 5 }),
].join('')
/** Seen from behind, as somebody works on it. */
export const laptopBack = (color = '#c9d2e3') => [
  solid(box(-96, -96, 192, 108, 14), color), put(0, -44, heart(1.6, '#ffffff')), solid('M-112 10H112V18Q112 26 102 26H-102Q-112 26 -112 18Z', pale(color, 0.3), { depth: 5 }),
].join('')
export const phone = (screen = '#7fd0ff') => [solid(box(-30, -54, 60, 104, 12), '#39324a', { depth: 4 }), fill(box(-22, -42, 44, 76, 4), screen), line('M-6 42H6', 5, '#ffffff99')].join('')
export const bill = (size = 1) => put(0, 0, [
  solid(box(-58, -32, 116, 64, 8), '#86d184', { on: `${fill(oval(0, 0, 20), '#d3f0c9')}${line('M6 -7Q0 -12 -5 -7Q-8 0 0 0Q8 1 5 8Q0 12 -6 7M0 -14V14', 4.5, '#2f7d3a')}${line(box(-46, -21, 92, 42, 5), 4, '#ffffff99')}` }),
], { size })
export const coin = (size = 1) => put(0, 0, [solid(oval(0, 0, 30), '#ffc93c', { depth: 6 }), line(oval(0, 0, 19), 5, '#d8901c'), line('M0 -8V8', 7, '#d8901c')], { size })
/**
 * The three wide strokes all come before the three coloured ones. Finishing one stroke at a time
 * would lay borders across the coloured middle of those drawn earlier.
 */
export const flake = (size = 1, color = '#bfe9ff') => put(0, 0, [0, 60, 120].map(turn => put(0, 0, line('M0 -40V40M-13 -30L0 -18L13 -30M-13 30L0 18L13 30', 20), { turn })).concat(
  [0, 60, 120].map(turn => put(0, 0, line('M0 -40V40M-13 -30L0 -18L13 -30M-13 30L0 18L13 30', 8, color), { turn }))), { size })
export const pillow = (color = '#a9c4ff') => solid('M-110 -26Q-126 -44 -104 -46Q0 -30 104 -46Q126 -44 110 -26Q100 6 112 34Q120 50 100 48Q0 38 -100 48Q-120 50 -112 34Q-100 6 -110 -26Z', color)
/** A pillow behind the head and a blanket up to the chin, for a figure that stands where it lies. */
export const bed = (color = '#7d9bff', dots = '#ffd76b') => ({
  behind: put(0, -262, scaled(1.75, () => pillow('#f3f1ff'))),
  front: [
    solid('M-176 -128Q0 -176 176 -128L196 6Q200 26 176 26H-176Q-200 26 -196 6Z', color, { depth: 12, on: [[-110, -50], [-40, -20], [40, -64], [112, -26], [-130, 6], [60, 10], [150, -84], [-40, -92]].map(([x, y]) => put(x, y, fill('M0 -14L4 -4L14 0L4 4L0 14L-4 4L-14 0L-4 -4Z', dots))).join('') }),
    solid('M-180 -140Q0 -190 180 -140Q196 -120 182 -104Q0 -150 -182 -104Q-196 -120 -180 -140Z', '#ffffff', { depth: 5, shade: '#d9d6ea' }),
  ].join(''),
})
/**
 * The lower edge waves about `height / 2`: at 150 the control points are at 63 and, mirrored by
 * `T`, at 87, around ends at 75.
 */
export const paper = (on = '', height = 150) => solid(`M-52 ${-height / 2}H52V${height / 2}Q26 ${height / 2 - 12} 0 ${height / 2}T-52 ${height / 2}Z`, '#fff8e6', { shade: '#ead9b8', depth: 6, on })
export const bow = (color = '#ff5d6c', size = 1) => put(0, 0, [
  solid('M-6 0C-30 -34 -56 -34 -54 0C-56 34 -30 34 -6 0Z', color, { depth: 5 }), solid('M6 0C30 -34 56 -34 54 0C56 34 30 34 6 0Z', color, { depth: 5 }), solid(oval(0, 0, 14, 15), color, { depth: 4 }),
], { size })
export const rose = () => [
  line('M0 10Q6 50 0 96', 18), line('M0 10Q6 50 0 96', 7, '#57b35a'), solid('M2 62Q26 40 40 52Q30 74 2 68Z', '#57b35a', { ink: 6, depth: 3 }),
  solid('M-30 -12C-34 -40 -8 -44 0 -32C10 -46 34 -38 30 -12C28 14 12 22 0 22S-28 14 -30 -12Z', '#f0314f'), line('M-12 -10Q0 4 13 -10M-6 -20Q0 -12 8 -20', 6, '#8e1436'),
].join('')
export const bat = (size = 1, color = '#5d4a78') => put(0, 0, [
  solid('M0 -6C-14 -34 -44 -44 -84 -34C-66 -26 -66 -10 -70 6C-56 -4 -44 0 -38 14C-26 2 -12 6 0 18C12 6 26 2 38 14C44 0 56 -4 70 6C66 -10 66 -26 84 -34C44 -44 14 -34 0 -6Z', color, { depth: 5 }),
  solid('M-18 -16L-16 -36L-4 -26H4L16 -36L18 -16Q18 14 0 14T-18 -16Z', color, { depth: 4 }), fill(oval(-7, -12, 4), '#ffd23f'), fill(oval(7, -12, 4), '#ffd23f'),
], { size })
/**
 * The middle lobe is drawn over the two at the sides. `smile` adds the dark holes first and then
 * smaller yellow shapes, so a dark edge remains around the light in the eyes.
 */
export const pumpkin = (size = 1, smile = true) => put(0, 0, [
  line('M2 -50Q2 -70 18 -76', 24), line('M2 -50Q2 -70 18 -76', 10, '#6f9a45'),
  solid(oval(-34, 0, 34, 44), '#ff9330'), solid(oval(34, 0, 34, 44), '#ff9330'), solid(oval(0, 0, 34, 50), '#ff9f3f'),
  smile ? fill('M-36 -6L-22 -26L-10 -6ZM36 -6L22 -26L10 -6ZM-38 10L-22 16L-14 10L0 18L14 10L22 16L38 10Q30 36 0 36T-38 10Z', INK) : '',
  smile ? fill('M-30 -9L-22 -20L-15 -9ZM30 -9L22 -20L15 -9Z', '#ffd23f') : '',
], { size })
