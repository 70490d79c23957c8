// What heads wear. Each fits a head whose top is at about -126.
import { box, dark, fill, line, oval, put, solid, starOf } from './pen.mjs'

/**
 * The fur band comes last because it covers the lower edge of the hat, as the bobble covers its
 * tip.
 */
export const santaHat = (color = '#ef3f50') => [
  solid('M-100 -92C-96 -170 -30 -206 40 -196C110 -188 150 -140 168 -84C140 -112 116 -120 92 -104L94 -88Z', color),
  solid(oval(166, -76, 25), '#ffffff', { depth: 5, shade: '#d9d6ea' }),
  solid('M-112 -112Q0 -154 108 -106Q124 -84 106 -72Q0 -116 -108 -76Q-126 -90 -112 -112Z', '#ffffff', { depth: 5, shade: '#d9d6ea' }),
].join('')
/**
 * The brim is drawn after the cone, to hide its open foot and the lower edge of the band.
 */
export const witchHat = (color = '#5f4a8b', band = '#ff9330') => [
  solid('M-62 -106C-50 -170 -34 -230 30 -262C50 -268 60 -246 42 -236C30 -228 44 -180 66 -106Z', color, { on: fill('M-80 -130Q0 -104 84 -130V-96H-80Z', band) }),
  solid('M-150 -92Q-130 -116 -64 -114Q0 -92 68 -114Q130 -116 150 -92Q140 -66 0 -66T-150 -92Z', color, { depth: 6 }),
].join('')
export const topHat = (color = '#473d5c', band = '#ef3f50') => [
  solid('M-60 -112L-68 -216Q0 -236 68 -216L60 -112Z', color, { on: fill('M-80 -146Q0 -122 80 -146V-100H-80Z', band) }),
  solid('M-112 -112Q0 -140 112 -112Q122 -96 104 -88Q0 -112 -104 -88Q-122 -96 -112 -112Z', color, { depth: 5 }),
].join('')
/**
 * Drawn with the peak to the right. Only the sign of side counts: below zero the whole cap is
 * mirrored.
 */
export const cap = (color = '#4f8dff', side = 1) => put(0, 0, [
  solid('M-106 -84C-104 -160 -50 -178 0 -178S104 -160 106 -84Q0 -118 -106 -84Z', color),
  solid('M10 -106Q110 -132 190 -92Q196 -74 172 -74Q100 -92 24 -78Z', dark(color, 0.15), { depth: 4 }), solid(oval(0, -178, 11, 8), dark(color, 0.15), { ink: 7, depth: 3 }),
], { flip: side < 0 })
export const crown = (color = '#ffd23f') => solid('M-70 -96L-84 -178L-40 -142L0 -194L40 -142L84 -178L70 -96Q0 -118 -70 -96Z', color, { on: [[-44, -122], [0, -132], [44, -122]].map(([x, y]) => fill(oval(x, y, 9), '#ff5d7e')).join('') })
/**
 * Unlike the hats, it is drawn around (0, 0), so the caller has to put it in its place. Each petal
 * is drawn above the middle and turned about it in steps of 72 degrees; the yellow heart comes
 * last, over the spot where they meet.
 */
export const flower = (color = '#ff5d8f', size = 1) => put(0, 0, [
  [0, 72, 144, 216, 288].map(turn => put(0, 0, solid(oval(0, -22, 16, 19), color, { ink: 8, depth: 4 }), { turn })), solid(oval(0, 0, 13), '#ffd23f', { ink: 7, depth: 3 }),
], { size })
/**
 * The bow is one curve drawn 34 and then 16 wide, leaving a rim of 9. The ear pieces are centred
 * on x -152 and 152 (the right one spans 125 to 179) and cover its ends, so they come after it.
 */
export const headphones = (color = '#7a5cff') => [
  line('M-150 -6C-154 -190 154 -190 150 -6', 34), line('M-150 -6C-154 -190 154 -190 150 -6', 16, color),
  [-1, 1].map(side => solid(box(side * 152 - 27, -44, 54, 92, 24), color)),
].join('')
export const band = (color = '#ff5d6c') => solid('M-142 -62Q0 -118 142 -62L150 -28Q0 -84 -150 -28Z', color, { depth: 5 })
/**
 * Two half arcs, because an SVG arc that ends where it starts draws nothing. The ring's middle
 * floats 50 above the top of the head, at -176 against -126.
 */
export const halo = () => [line('M-66 -176A66 17 0 0 1 66 -176A66 17 0 0 1 -66 -176Z', 30), line('M-66 -176A66 17 0 0 1 66 -176A66 17 0 0 1 -66 -176Z', 12, '#ffd84d')].join('')
/**
 * The bobble sits on the tip that hangs down at the right, and the trim goes on last to cover the
 * lower edge.
 */
export const nightcap = (color = '#7d9bff') => [
  solid('M-104 -88C-90 -176 0 -196 70 -170C130 -150 170 -110 186 -50C150 -84 120 -100 96 -96Z', color, { on: [[-40, -140], [20, -160], [70, -130], [120, -116]].map(([x, y]) => fill(starOf(x, y, 13), '#ffd76b')).join('') }),
  solid(oval(184, -42, 21), '#fff4cf', { depth: 5 }), solid('M-112 -106Q0 -148 108 -102Q120 -84 106 -74Q0 -114 -108 -78Q-124 -90 -112 -106Z', '#fff4cf', { depth: 5 }),
].join('')
