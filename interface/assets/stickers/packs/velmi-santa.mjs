/*
 * Puts one character into a red coat and hat and exports its winter scenes as finished drawings.
 * Each scene goes through the same wrapper and adds just a pose and its props. Two helpers
 * generate repeated detail, masonry and coloured bulbs, from a few numbers, while other props are
 * outlined in place. Everything is evaluated on import, so colours, coat and helpers have to stand
 * above the table. The look of depth comes from the order of pieces and from sharing them out
 * between `behind`, `lap` and `front`.
 */
import { figure } from '../draw/figure.mjs'
import { box, fill, line, oval, put, scaled, solid } from '../draw/pen.mjs'
import { confetti, cookie, flake, gift, heart, mug, paper, popper, sparkle, star, zzz } from '../draw/things.mjs'
import { dressed } from '../draw/velmi.mjs'
import { santaHat } from '../draw/clothes.mjs'

/**
 * Used for trunk, sleeves and trousers alike, so the suit changes colour in one place.
 */
const RED = '#ef3f50'
/**
 * Painted from the inside out: the white stripe, the belt across it, the buckle on the belt and
 * finally the fur hem, which hides the stripe's lower end at y -24. The stripe is stroked at 26
 * and then 15, leaving an outline of 5.5 on each side.
 */
const coat = [
  line('M0 -150V-24', 26), line('M0 -150V-24', 15, '#ffffff'),
  solid('M-78 -84Q0 -66 78 -84L80 -62Q0 -42 -80 -62Z', '#4a3547', { ink: 7, depth: 4 }), solid(box(-19, -84, 38, 30, 6), '#ffd23f', { ink: 7, depth: 4 }),
  solid('M-74 -40Q0 -14 74 -40Q84 -18 66 -12Q0 8 -66 -12Q-84 -18 -74 -40Z', '#ffffff', { ink: 8, depth: 4, shade: '#d9d6ea' }),
]
/**
 * The boots repeat the belt's colour and the white hands stand for gloves. The chimney and snow
 * scenes do not derive their white shapes from here, so a new glove colour must also be set on the
 * two paws drawn over the chimney.
 */
const santa = dressed(coat, { main: RED, belly: '', sleeve: RED, trousers: RED, foot: '#4a3547', hand: '#ffffff' })
/**
 * The hat comes before the pose in the object, so a pose that names its own hat would replace it.
 */
const show = pose => figure(santa, { hat: santaHat(), ...pose })
/**
 * One path holds all the mortar. Courses are 34 high, and a height of 130 gives ceil(130 / 34) = 4
 * of them. Upright joints are 62 apart, and even rows shift them by 31 to get the staggered bond:
 * with x -130, row 0 starts at -99 and row 1 at -130. There are always six joints a row, enough
 * for the 260 wide chimney; beyond a width of 372 the odd rows would lack one.
 */
const brick = (x, y, width, height) => solid(box(x, y, width, height, 8), '#c4573f', { on: line(Array.from({ length: Math.ceil(height / 34) }, (_, row) => `M${x} ${y + 34 * row}h${width}` + [0, 1, 2, 3, 4, 5].map(i => `M${x + 62 * i + (row % 2 ? 0 : 31)} ${y + 34 * row}v34`).join('')).join(''), 6, '#e9a48e') })
/**
 * Bulbs follow the wire in the list to sit on top of it, and their four colours repeat by index,
 * so the fifth is yellow again. The points are not derived from the curve: whoever changes `d` has
 * to place them anew.
 */
const lights = (d, points) => [line(d, 9, '#3b7a4b'), points.map(([x, y], i) => solid(oval(x, y, 13, 15), ['#ffd23f', '#ff5d7e', '#4fc3f7', '#7ed957'][i % 4], { ink: 7, depth: 4 }))]

/**
 * In the chimney the arms go to the back layer and two separate ovals at x -106 and 106 serve as
 * paws over the rim; wall, ledge and snow must come before them. The sack's band follows the gift
 * and covers its lower edge, so the gift seems to stick out of the opening. On the list, rows are
 * 28 apart, and the third tick, i = 2, is red while the others are green. The cocoa's marshmallows
 * come after the mug and are scaled with it to 0.9.
 */
export const stickers = {
  'velmi-santa/hi': show({ eye: 'happy', mouth: 'laugh', tilt: -7, left: { to: [-104, -72], bend: 40 }, right: { to: [156, -206], hand: 'open', turn: 18, size: 1.2 }, rightLeg: { to: [60, -14] }, front: put(-190, -230, flake(0.8)) }),
  'velmi-santa/list': show({ eye: 'glasses', mouth: 'slant', tilt: 6, look: [-0.3, 0.4], left: { to: [-166, -104], layer: 'front', hold: put(-16, -30, scaled(1.3, () => [paper([0, 1, 2, 3].map(i => line(`M-14 ${-48 + 28 * i}H34`, 6, '#b9a987') + line(`M-38 ${-50 + 28 * i}l6 7l9 -13`, 6, i === 2 ? '#ff4d5e' : '#3fae6a')).join(''), 170)])), turn: -6 }, right: { to: [94, -142], hold: put(0, -8, [line('M0 20L26 -56', 20), line('M0 20L26 -56', 9, '#ffd23f')]) } }),
  // Tangled from head to foot.
  'velmi-santa/garland': show({ eye: 'worn', mouth: 'wavy', tilt: 8, left: { to: [-120, -150], hand: 'open', turn: -30 }, right: { to: [132, -130], hand: 'open', turn: 40 }, front: lights('M-150 -300Q-40 -230 130 -300T120 -200Q0 -130 -120 -180T-80 -90Q20 -40 110 -90T40 -20Q-60 20 -170 0', [[-120, -282], [-40, -262], [44, -270], [136, -286], [100, -186], [20, -158], [-70, -166], [-96, -120], [-20, -66], [60, -62], [96, -44], [-30, 4], [-120, 6]]) }),
  // Stuck.
  'velmi-santa/chimney': show({ eye: 'white', mouth: 'o', brow: 'up', mark: ['blush', 'sweat'], tilt: -5, nod: [0, 10], left: { to: [-128, -110], layer: 'back' }, right: { to: [128, -110], layer: 'back' }, front: [brick(-130, -86, 260, 130), solid(box(-156, -116, 312, 48, 10), '#d9694f'), solid('M-160 -112Q-150 -140 -110 -130Q-70 -148 -30 -130Q30 -146 70 -130Q120 -146 160 -112Q140 -96 110 -104Q60 -92 20 -104Q-40 -90 -80 -102Q-130 -92 -160 -112Z', '#ffffff', { depth: 5, shade: '#cfdcf2' }), [-106, 106].map(x => solid(oval(x, -128, 30, 26), '#ffffff', { depth: 6, shade: '#d9d6ea' }))] }),
  'velmi-santa/cookies': show({ sit: true, eye: 'happy', mouth: 'full', tilt: -8, on: [[-22, 70], [14, 78], [34, 66]].map(([x, y]) => fill(oval(x, y, 5), '#b97a3c')).join(''), left: { to: [-116, -128], layer: 'front', hold: put(-6, -26, cookie(1.1)) }, right: { to: [108, -74], layer: 'front', hold: put(14, -22, [put(-34, -22, cookie(0.7, false)), put(32, -24, cookie(0.7, false)), put(0, -48, cookie(0.75, false)), solid('M-84 -12H84Q70 18 34 18H-34Q-70 18 -84 -12Z', '#ffffff', { depth: 5, shade: '#cfd6ea' })]) } }),
  // Has fallen asleep over its cup, in an armchair.
  'velmi-santa/cocoa': show({ sit: true, eye: 'calm', mouth: 'o', tilt: 14, nod: [6, 6], left: { to: [-42, -74], layer: 'front' }, right: { to: [46, -74], layer: 'front' }, behind: [solid('M-150 -250Q-150 -330 -60 -330H60Q150 -330 150 -250V20H-150Z', '#3f8f7a', { depth: 14 }), solid(box(-206, -110, 74, 146, 30), '#4fae95'), solid(box(132, -110, 74, 146, 30), '#4fae95')], lap: put(0, -82, scaled(0.9, () => [mug('#ffc93c', put(-2, 8, heart(1.6))), [-16, 10].map(x => solid(box(x - 10, -52, 22, 16, 5), '#fff6ea', { ink: 6, depth: 3 }))])), front: put(176, -360, zzz(1.05)) }),
  'velmi-santa/wow': show({ eye: 'star', mouth: 'yell', tilt: 4, hop: 20, left: { to: [-104, -178] }, right: { to: [104, -178] }, leftLeg: { to: [-58, -22], turn: 20 }, rightLeg: { to: [58, -22], turn: -20 }, behind: [put(-204, -180, sparkle(1.2)), put(208, -230, sparkle(1.5)), put(190, -80, sparkle(0.9))] }),
  'velmi-santa/gift': show({ eye: 'open', mouth: 'grin', tilt: -6, look: [0, 0.3], left: { to: [-74, -70], layer: 'front' }, right: { to: [74, -70], layer: 'front' }, lap: put(0, -54, gift('#4fae95', '#ffd23f', 1.15)), nod: [0, -22] }),
  'velmi-santa/love': show({ eye: 'heart', eyeSize: 1.2, mouth: 'laugh', tilt: 10, left: { to: [-24, -104], layer: 'front', bend: 50 }, right: { to: [28, -104], layer: 'front', bend: 50 }, leftLeg: { to: [-62, -44], turn: 40 }, behind: [put(-160, -52, heart(4.4)), put(186, -52, heart(5.4, '#ff7aa8'))] }),
  // Carries a sack larger than itself.
  'velmi-santa/sack': show({ lean: 10, eye: 'squeeze', mouth: 'teeth', mark: ['sweat'], tilt: 4, left: { to: [-78, -176], layer: 'front' }, right: { to: [98, -70], bend: 40 }, leftLeg: { to: [-58, -14] }, rightLeg: { to: [74, -30], turn: -18 }, behind: [solid('M-70 -180C-150 -230 -290 -170 -282 -50C-276 30 -90 30 -60 -30Z', '#c98f4f', { depth: 14, on: put(-180, -70, star(34, '#e9b878')) }), put(-150, -226, gift('#4f8dff', '#ffffff', 0.62), { turn: -14 }), solid('M-210 -190Q-150 -150 -70 -186L-62 -160Q-150 -120 -220 -166Z', '#e0ae6c', { depth: 5 })] }),
  'velmi-santa/party': show({ eye: 'happy', mouth: 'laugh', hop: 24, tilt: 6, left: { to: [-148, -196], layer: 'body' }, right: { to: [134, -128], hold: put(14, -34, popper(), { turn: 20 }), layer: 'front' }, leftLeg: { to: [-80, -34], turn: 34 }, rightLeg: { to: [44, -14] }, behind: put(0, -220, confetti(240, 12, 190, 320)) }),
  // Beside a snowman of its own kind.
  'velmi-santa/snow': show({ eye: 'happy', mouth: 'grin', tilt: -6, left: { to: [-114, -60] }, right: { to: [126, -128], layer: 'front' }, front: [put(200, -46, [solid(oval(0, 10, 76, 66), '#ffffff', { shade: '#c6dcf5' }), solid(oval(0, -92, 56, 50), '#ffffff', { shade: '#c6dcf5' }), fill(oval(-18, -100, 6), '#3b2a3f'), fill(oval(16, -100, 6), '#3b2a3f'), solid('M0 -92L-40 -80L0 -78Z', '#ff9330', { ink: 6, depth: 3 }), fill(oval(0, -14, 6), '#3b2a3f'), fill(oval(0, 14, 6), '#3b2a3f'), solid('M-50 -62Q0 -38 50 -62L48 -42Q0 -20 -48 -42Z', '#4f8dff', { ink: 8, depth: 4 })]), put(-190, -260, flake(0.9)), put(196, -276, flake(1.1)), put(-200, -110, flake(0.65))] }),
}
