/*
 * Dresses one character in a suit and cape and exports its still poses as finished drawings. The
 * wrapper supplies hair, fangs and a hanging cape, and an entry may swap the cape or override the
 * face. Both capes share a collar and are painted behind the figure, so whatever has to cover the
 * body is passed as `front` or held in a paw. The parts build on each other from top to bottom and
 * must keep that order.
 */
import { figure } from '../draw/figure.mjs'
import { fill, gleam, line, oval, put, scaled, solid } from '../draw/pen.mjs'
import { bat, bow, pumpkin, rays, sparkle, zzz } from '../draw/things.mjs'
import { dressed } from '../draw/velmi.mjs'

/**
 * Ties together the feet, the hair, the hanging cape and the cloth raised over the face.
 */
const NIGHT = '#4e3f6b'
/**
 * Colours the bow, the collar and the cape's lining, and also the wine in the glass.
 */
const BLOOD = '#e23a52'
/**
 * The buttons land at y -62 and -34, the upper one on the tip of the white shirt front and the
 * lower one beneath it.
 */
const suit = [solid('M-26 -160L0 -60L26 -160Z', '#ffffff', { depth: 3, shade: '#d9d6ea', ink: 7 }), put(0, -138, scaled(0.62, () => bow(BLOOD))), [-88, -60].map(y => fill(oval(0, y + 26, 6), '#ffd23f'))]
/**
 * Trunk, sleeves and trousers repeat one colour so that they read as a single suit.
 */
const count = dressed(suit, { main: '#6a568f', belly: '', sleeve: '#6a568f', trousers: '#6a568f', foot: NIGHT })
/**
 * Handed to figure() as `mood`. The curve comes down to a point at x 0, y -44, between two hollows
 * that rise to -80.
 */
const hair = fill('M-170 -140H170V-52Q116 -100 60 -80Q22 -96 0 -44Q-22 -96 -60 -80Q-116 -100 -170 -52Z', NIGHT)
/**
 * Last in both cape lists, so it covers the cape's upper edge at the neck.
 */
const collar = solid('M-70 -130C-150 -190 -176 -236 -186 -296C-130 -260 -80 -240 0 -240S130 -260 186 -296C176 -236 150 -190 70 -130Z', BLOOD)
/**
 * The lining is 112 wide at the hem against 150 for the cloth, which leaves a dark border of 38 on
 * each side.
 */
const hanging = [solid('M-60 -160Q-150 -90 -150 10Q-110 -12 -76 12Q-40 -10 0 10Q40 -10 76 12Q110 -12 150 10Q150 -90 60 -160Z', NIGHT), solid('M-50 -150Q-110 -90 -112 -8H112Q110 -90 50 -150Z', BLOOD, { ink: 0, depth: 0 }), collar]
/**
 * The opened cape shows its red side alone and reaches past x -232 and 232, so raised arms still
 * have cloth behind them.
 */
const spread = [solid('M-50 -160C-120 -170 -190 -210 -232 -250C-262 -150 -250 -40 -214 16Q-180 -22 -138 6Q-104 -26 -66 8Q-30 -16 0 8Q30 -16 66 8Q104 -26 138 6Q180 -22 214 16C250 -40 262 -150 232 -250C190 -210 120 -170 50 -160Z', BLOOD, { depth: 16 }), collar]
/**
 * `cape` and `behind` are taken out of the pose first, then joined into one list with the cape
 * last, so it covers other things in the background. The pose is spread after hair and mouth and
 * can replace either, as the laugh does with its wider fangs.
 */
const show = ({ cape = hanging, behind = '', ...pose }) => figure(count, { mood: hair, mouth: 'smallFangs', ...pose, behind: [behind, cape] })
/**
 * The wine's surface starts at y -58, 26 below the rim at -84, so the glass looks partly full.
 */
const glass = [line('M0 44V-10', 18), line('M0 44V-10', 8, '#e8f0ff'), solid(oval(0, 46, 28, 8), '#e8f0ff', { ink: 7, depth: 3 }), solid('M-36 -84H36Q40 -12 0 -12T-36 -84Z', '#e8f0ff', { depth: 4, on: fill('M-50 -58Q0 -46 50 -62V0H-50Z', BLOOD) }), gleam(-18, -60, 5, 12, 10, 0.8)]
/**
 * The bulb follows the string and hides its lower end: the string runs to y -40, the bulb begins
 * at -62.
 */
const garlic = [line('M0 -110V-40', 16), line('M0 -110V-40', 6, '#d9c7a0'), solid('M0 -62C10 -34 56 -26 54 14C52 44 28 50 0 50S-52 44 -54 14C-56 -26 -10 -34 0 -62Z', '#fffaf0', { shade: '#dccfe4' }), line('M-6 -34Q-30 0 -12 46M6 -34Q30 0 12 46', 6, '#c9b8d6')]

/**
 * The coffin calls figure() itself and so gets no cape, just the shared hair. For the evil look
 * the mouth is 'none' because the raised cloth covers that part of the face. The sweets sit at y
 * -56, -64 and -56 with turns of -20, 4 and 28, and the pumpkin is appended last so that they
 * stick out from behind it.
 */
export const stickers = {
  'velmi-dracula/laugh': show({ cape: spread, eye: 'squeeze', mouth: 'fangs', mouthSize: 1.2, mark: ['tear'], tilt: -8, nod: [0, -6], left: { to: [-166, -196], hand: 'open', turn: -20, layer: 'front' }, right: { to: [166, -196], hand: 'open', turn: 20, layer: 'front' } }),
  // Only the eyes look out over the cape.
  'velmi-dracula/evil': show({ eye: 'sly', brow: 'angry', mouth: 'none', look: [0.6, 0.1], tilt: -5, left: [-60, -50], front: put(0, 40, [solid('M-190 -196Q-60 -256 60 -216Q130 -230 168 -196Q206 -90 170 10Q120 -14 80 10Q30 -14 -20 10Q-80 -14 -120 10Q-170 -60 -190 -196Z', NIGHT, { depth: 16 }), put(152, -206, solid(oval(0, 0, 31, 28), '#ffc4d8', { depth: 6 }))]) }),
  'velmi-dracula/wink': show({ eye: 'open', wink: true, mouth: 'smallFangs', tilt: 10, left: { to: [-104, -70], bend: 42 }, right: { to: [150, -168], hand: 'point', turn: 24, size: 1.2 }, front: put(214, -256, sparkle(1.1)) }),
  'velmi-dracula/wine': show({ eye: 'bored', mouth: 'smirk', brow: 'up', look: [0.8, 0], tilt: -6, left: { to: [-50, -76], layer: 'front' }, right: { to: [156, -140], layer: 'front', hold: put(0, -26, scaled(1.25, () => glass)) } }),
  // Drinks a tomato through a straw.
  'velmi-dracula/pleased': show({ sit: true, eye: 'calm', mouth: 'o', tilt: 4, left: { to: [-52, -66], layer: 'front' }, right: { to: [56, -66], layer: 'front' }, front: [line('M-2 -132L16 -62', 18), line('M-2 -132L16 -62', 8, '#ffffff'), put(2, -30, [solid(oval(0, 0, 56, 46), '#f4503f'), gleam(-24, -16, 10, 6), solid('M0 -44L16 -58L14 -40L34 -36L12 -28L0 -14L-12 -28L-34 -36L-14 -40L-16 -58Z', '#57b35a', { ink: 6, depth: 3 })]), [-1, 1].map(side => put(side * 58, -24, solid(oval(0, 0, 28, 27), '#ffc4d8', { depth: 6 })))] }),
  'velmi-dracula/angry': show({ cape: spread, eye: 'angry', mouth: 'fangs', droop: -14, tilt: 3, cheek: '#ff4040', left: { to: [-132, -66], size: 1.1 }, right: { to: [132, -66], size: 1.1 }, leftLeg: { to: [-62, -14] }, rightLeg: { to: [62, -14] }, front: [put(-190, -330, bat(0.75), { turn: -14 }), put(190, -330, bat(0.75), { turn: 14 })] }),
  'velmi-dracula/garlic': show({ lean: -12, eye: 'tiny', mouth: 'yell', cheek: '', mark: ['gloom'], droop: -26, left: { to: [-90, -194], hand: 'open', turn: 10 }, right: { to: [110, -150], hand: 'open', turn: 50, size: 1.15 }, rightLeg: { to: [70, -40], turn: -30 } }) + put(232, -170, [scaled(1.2, () => garlic), rays(86, 108, [-60, -95, -130, 60, 95, 130])]),
  'velmi-dracula/coffin': [
    solid('M-120 -400H120L196 -250L130 40H-130L-196 -250Z', '#8a5a3c', { depth: 14 }), solid('M-100 -372H100L166 -248L108 14H-108L-166 -248Z', '#c9425a', { depth: 0, shade: '#a32e46' }),
    figure(count, { mood: hair, eye: 'calm', mouth: 'smallFangs', headSize: 0.84, left: { to: [34, -104], layer: 'front' }, right: { to: [-30, -90], layer: 'front' }, droop: 26 }), put(176, -398, zzz(1.05)),
  ].flat().join(''),
  'velmi-dracula/trick-or-treat': show({ eye: 'big', mouth: 'smallFangs', tilt: 7, look: [0, -0.4], left: { to: [-60, -70], layer: 'front' }, right: { to: [60, -70], layer: 'front' }, front: put(0, -34, [[-34, '#ff5d7e'], [0, '#4fc3f7'], [34, '#ffd23f']].map(([x, color], i) => put(x, -56 - 8 * (i % 2), [solid('M-16 0L-34 -12V12ZM16 0L34 -12V12Z', color, { ink: 7, depth: 3 }), solid(oval(0, 0, 17), color, { ink: 7, depth: 4 })], { turn: -20 + 24 * i })).concat(scaled(1.1, () => pumpkin(1)))) }),
}
