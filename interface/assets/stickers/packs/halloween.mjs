/*
 * Fills a table of finished drawings, keyed by names such as 'halloween/bat', from SVG path
 * strings and shared drawing helpers. The constants before the table are its characters and props,
 * and they must stay above it because the entries are computed while the module loads. Five
 * entries hand a character and a pose to figure(); the other three compose their outlines
 * directly. A character is either built by person() or written by hand as colours plus functions
 * that draw its special parts. Pieces in a list are painted in order, so a later one covers an
 * earlier one.
 */
import { witchHat } from '../draw/clothes.mjs'
import { face } from '../draw/face.mjs'
import { figure } from '../draw/figure.mjs'
import { furs } from '../draw/kitten.mjs'
import { box, fill, gleam, INK, limb, line, oval, put, scaled, solid } from '../draw/pen.mjs'
import { person } from '../draw/people.mjs'
import { note, pumpkin, sparkle, zzz } from '../draw/things.mjs'

/**
 * Shared by limbs, hands, feet, ribs and skull so that the parts read as one body; the skull's
 * shade is a separate colour and has to be matched by hand.
 */
const BONE = '#fdf8ee'
/**
 * Written out by hand because both the trunk and the head need their own drawing; they are
 * functions, while the colours are plain values.
 */
const skeleton = {
  main: BONE, limb: BONE, hand: BONE, foot: BONE, headSize: 0.98,
  // Ribs shorten by 9 units a side on the way down: i = 0, 1, 2 gives half-widths 56, 47 and 38 at
  // y -118, -92 and -66. The pelvis comes last so that it hides the lower end of the spine at y
  // -40.
  body: () => [limb('M0 -150V-40', 20, BONE), [-118, -92, -66].map((y, i) => limb(`M${-56 + 9 * i} ${y}Q0 ${y + 20} ${56 - 9 * i} ${y}`, 13, BONE)), solid('M-50 -46Q0 -66 50 -46Q52 -10 24 -14Q0 -30 -24 -14Q-52 -10 -50 -46Z', BONE)],
  // The sockets mirror each other at x -58 and 58, but both glints are moved 10 to the right, to
  // -48 and 68, so the light seems to come from one side.
  head: look => [
    solid('M0 -126C90 -126 146 -76 144 -6C142 34 120 50 104 60L98 104Q94 122 70 122H-70Q-94 122 -98 104L-104 60C-120 50 -142 34 -144 -6C-146 -76 -90 -126 0 -126Z', BONE, { shade: '#d4c8dd', depth: 14 }),
    [-1, 1].map(side => [fill(oval(side * 58, 0, 40, 44), INK), fill(oval(side * 58 + 10, -12, 11, 12), '#fff')]), fill('M0 34L14 58H-14Z', INK), line('M-54 84Q0 100 54 84M-30 76V104M0 80V108M30 76V104', 7),
  ].flat().join(''),
}
/**
 * One closed outline, with its tail swept out to x 214 on the right. The control points on both
 * sides of the start share y -170, which keeps the crown free of a kink; move them together.
 */
const ghostBody = 'M0 -170C104 -170 150 -96 150 0C150 70 196 92 214 60C226 160 150 190 96 158Q60 196 24 162Q-14 198 -52 162Q-96 190 -140 150C-156 100 -150 40 -150 0C-150 -96 -104 -170 0 -170Z'
/**
 * The outline is drawn once, pointing right, and flipped for side -1. Its root at 84 lies within
 * the bat's half-width of 122, so the body, painted afterwards, covers the joint.
 */
const wing = side => put(side * 84, 0, solid('M0 -40C60 -130 150 -130 212 -96C176 -76 176 -40 184 4C150 -14 122 0 112 36C84 6 50 16 20 60Z', '#6d5796'), { flip: side < 0 })
/**
 * Supplies a head function but no body function, unlike the skeleton, and blanks the belly colour.
 */
const pumpkinHead = {
  main: '#5b8f4a', limb: '#6f9a45', hand: '#8fbb5c', foot: '#4f7a3c', belly: '', headSize: 1,
  // The stem is stroked twice along one path, 36 wide and then 18, which leaves a 9 unit outline
  // on each side. The middle lobe follows the side lobes to cover their inner edges. Eyes and
  // mouth are dark shapes with smaller yellow ones on top, so the dark rim shows as the thickness
  // of the rind.
  head: () => [line('M4 -108Q4 -150 40 -160', 36), line('M4 -108Q4 -150 40 -160', 18, '#6f9a45'), solid(oval(-88, 0, 84, 108), '#ff9330'), solid(oval(88, 0, 84, 108), '#ff9330'), solid(oval(0, 0, 84, 120), '#ffa245'), gleam(-34, -84, 12, 24, 20),
    fill('M-100 2L-62 -58L-26 2ZM100 2L62 -58L26 2ZM-112 28L-76 42L-54 28L-24 48L0 32L24 48L54 28L76 42L112 28Q98 94 0 96T-112 28Z', INK), fill('M-88 -4L-62 -44L-38 -4ZM88 -4L62 -44L38 -4ZM-96 44L-74 56L-52 44L-24 62L0 48L24 62L52 44L74 56L96 44Q80 82 0 84T-96 44Z', '#ffe14d')].join(''),
}
/**
 * The triangular patch repeats the skin colour to look like a hole in the shirt; change both
 * together.
 */
const zombie = person({ skin: '#a9cf8a', hair: '#4d5b4a', cut: 'short', shirt: '#7d8fb8', trousers: '#5b6789', shoes: '#5a4a44', wear: [line('M-30 -40L-20 -24L-8 -40L4 -24L16 -40', 7), fill('M18 -120L46 -96L22 -80Z', '#a9cf8a')] })
/**
 * Both belt strokes must keep the same curve, since the wider one is the outline of the yellow
 * one.
 */
const witch = person({ hair: '#ff8f4a', cut: 'long', shirt: '#7a5cc0', shoes: '#4d3f66', wear: [line('M-74 -60Q0 -40 74 -60', 24), line('M-74 -60Q0 -40 74 -60', 11, '#ffd23f')] })
/**
 * The brew is 94 wide to each side against the pot's rim of 86, so it laps over the edge by 8.
 * Bubbles follow it in the list to lie on its surface.
 */
const cauldron = [solid('M-86 -36H86Q112 60 40 72H-40Q-112 60 -86 -36Z', '#574a6d'), solid(oval(0, -38, 94, 22), '#8fe05c', { depth: 5 }), [[-40, -52, 16], [10, -62, 22], [48, -46, 13]].map(([x, y, r]) => [solid(oval(x, y, r), '#b6f07d', { ink: 7, depth: 4 })]), gleam(-52, 8, 10, 24, 14, 0.25)]

/**
 * Values are ready drawings, not functions. The sleeper is drawn upright and turned by 180 as a
 * group: its feet end at y 218, which becomes -218, right at the lower edge of the branch. The
 * branch and the sleep marks stay outside that group and keep their direction.
 */
export const stickers = {
  'halloween/ghost': put(0, 0, [solid(ghostBody, '#ffffff', { shade: '#c8cdf0', depth: 18 }), gleam(-74, -104, 24, 12), put(-8, -26, face({ eye: 'open', eyeSize: 1.3, mouth: 'laugh', gap: 56, low: 52, cheek: '#ff8fc0' })), [-1, 1].map(side => put(side * 150, -40, solid('M-30 30C-50 0 0 -60 34 -58C58 -54 44 -14 24 -6C20 30 0 44 -30 30Z', '#ffffff', { shade: '#c8cdf0' }), { flip: side < 0 }))], { turn: -8 }),
  'halloween/skeleton': figure(skeleton, { tilt: 9, hop: 14, left: { to: [-150, -204], hand: 'open', turn: -24, layer: 'body' }, right: { to: [132, -66], hand: 'open', turn: 110 }, leftLeg: { to: [-84, -44], turn: 30 }, rightLeg: { to: [40, -14] }, front: [put(206, -210, note('#ff9330', 1.2)), put(-210, -90, note('#8c6bd6'))] }),
  'halloween/bat': put(0, 0, [wing(-1), wing(1), solid('M-92 -84L-86 -168Q-40 -150 -26 -118ZM92 -84L86 -168Q40 -150 26 -118Z', '#7f67ad'), solid(oval(0, 0, 122, 114), '#7f67ad', { depth: 14, on: fill(oval(-4, 66, 74, 54), '#b9a4dd', 0.7) }), gleam(-58, -74, 26, 11), put(0, -6, face({ eye: 'big', mouth: 'smallFangs', gap: 50, low: 44 })), [-1, 1].map(side => solid(oval(side * 34, 118, 17, 13), '#6d5796', { depth: 4 }))], { turn: 6 }),
  'halloween/pumpkin': figure(pumpkinHead, { tilt: -7, left: { to: [-158, -180], hand: 'open', turn: -24, layer: 'front' }, right: { to: [146, -104], layer: 'front', hold: put(10, 34, [line('M-8 -34V-8', 12), solid('M-38 -8H38L30 62H-30Z', '#5d4a78'), fill('M-20 6H20L14 48H-14Z', '#ffe14d'), solid('M-44 -8Q0 -40 44 -8Z', '#5d4a78', { depth: 4 })]) }, rightLeg: { to: [66, -30], turn: -24 } }),
  'halloween/cat': figure(furs.black, { sit: true, eye: 'glow', mouth: 'cat', tilt: -6, wag: 34, hat: put(4, 6, witchHat('#8c5bd0', '#ffd23f')), left: [-50, -48], right: { to: [110, -60], hold: put(26, 6, scaled(0.9, () => pumpkin(1))) } }),
  // Hangs from its branch, wrapped up.
  'halloween/sleep': [line('M-210 -226Q-60 -250 210 -216M90 -228Q130 -270 176 -276', 36), line('M-210 -226Q-60 -250 210 -216M90 -228Q130 -270 176 -276', 18, '#9a6a44'), put(0, 0, [[-1, 1].map(side => solid(box(side * 28 - 13, 158, 26, 60, 12), '#7f67ad', { depth: 4 })), solid('M0 176C-60 180 -96 120 -92 40H92C96 120 60 180 0 176Z', '#7f67ad'), solid('M-72 -64L-80 -150Q-34 -134 -20 -104ZM72 -64L80 -150Q34 -134 20 -104Z', '#7f67ad'), solid(oval(0, -10, 112, 100), '#7f67ad', { depth: -12 }), put(0, -18, face({ eye: 'calm', mouth: 'o', gap: 46, low: 42 })), solid('M-6 40C-60 20 -100 36 -122 70C-110 130 -70 176 -10 174Q-24 110 -6 40Z', '#6d5796'), solid('M6 40C60 20 100 36 122 70C110 130 70 176 10 174Q24 110 6 40Z', '#6d5796')], { turn: 180 }), put(150, -20, zzz(1.1, '#8c6bd6'))].flat(9).join(''),
  'halloween/zombie': figure(zombie, { eye: 'white', eyeSize: 1.05, mouth: 'drool', look: [0.2, -0.7], brow: 'one', cheek: '', tilt: -12, lean: 6, headOn: [line('M60 -70L100 -40M66 -46L84 -68M84 -34L100 -56', 7)], left: { to: [118, -86], hand: 'open', turn: 100, layer: 'front', bend: 6 }, right: { to: [176, -146], hand: 'open', turn: 100, layer: 'front', bend: 6 }, rightLeg: { to: [70, -30], turn: -16 } }),
  'halloween/magic': figure(witch, { eye: 'star', mouth: 'grin', tilt: 7, hat: put(0, 0, witchHat('#7a5cc0', '#ffd23f')), left: { to: [-96, -70] }, right: { to: [146, -196], layer: 'front', hold: put(12, -40, [line('M-10 44L10 -20', 20), line('M-10 44L10 -20', 9, '#5b3a2a'), put(14, -42, sparkle(1.3))]) }, front: [put(-150, -34, cauldron), put(208, -110, sparkle(0.7, '#b6f07d')), put(-186, -176, sparkle(0.8, '#b6f07d'))] }),
}
