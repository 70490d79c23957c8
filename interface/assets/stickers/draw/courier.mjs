// The courier: a small being from elsewhere in an orange suit with a cap.
import { face } from './face.mjs'
import { fill, gleam, line, oval, put, solid, starOf } from './pen.mjs'

/**
 * Used for the limbs as well as the head. The skin option of head changes the head alone, so the
 * limbs keep this colour.
 */
const SKIN = '#9fe3c0'
const HEAD = 'M0 -116C92 -116 152 -66 152 -2C152 70 78 120 0 120S-152 70 -152 -2C-152 -66 -92 -116 0 -116Z'
const courierCap = [
  solid('M-104 -78C-108 -164 -50 -176 0 -176S108 -164 104 -78Q0 -116 -104 -78Z', '#ff8a3c', { on: fill('M-44 -190H44V-90H-44Z', '#fff3e0') }),
  solid('M-112 -82Q0 -126 112 -82Q134 -58 100 -56Q0 -92 -100 -56Q-134 -58 -112 -82Z', '#e0662a', { depth: 5 }), solid(starOf(0, -134, 20), '#4f8dff', { ink: 7, depth: 3 }),
].join('')
export const courier = {
  main: '#ff8a3c', sleeve: '#ff8a3c', trousers: '#ff8a3c', limb: SKIN, hand: '#ffffff', foot: '#5d6fa8', belly: '', headSize: 0.96,
  // The feelers come first, so that head and cap cover their roots. Droop lowers the knobs twice
  // as far as the bend: with 30, a knob sinks from -172 to -112 and the bend from -150 to -120.
  // Options not named here go on to the face and can replace its gap, low and cheek.
  head: ({ skin = SKIN, bareHead = false, droop = 0, ...look }) => [
    [-1, 1].map(side => [line(`M${side * 70} -96Q${side * 96} ${-150 + droop} ${side * 132} ${-166 + 2 * droop}`, 15), solid(oval(side * 138, -172 + 2 * droop, 20), '#ffd23f', { ink: 8, depth: 4 })]),
    solid(HEAD, skin, { depth: 14, on: [[-112, 30, 12], [-92, 58, 8], [116, 40, 10]].map(([x, y, r]) => fill(oval(x, y, r), '#7fcfa6')).join('') }),
    gleam(-78, -62, 26, 11), put(0, 18, face({ gap: 58, low: 44, cheek: '#2f8f68', ...look })), bareHead ? '' : courierCap,
  ].flat(9).join(''),
  wear: () => [solid('M-56 -152Q0 -112 56 -152L50 -128Q0 -96 -50 -128Z', '#fff3e0', { ink: 7, depth: 3 }), line('M0 -112V-24', 6), solid(oval(34, -92, 15), '#4f8dff', { ink: 7, depth: 3 }), fill(oval(34, -92, 5), '#ffffff')].join(''),
}
