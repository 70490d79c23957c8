// Velmi: a pink axolotl with feathery gills and a golden ring around the body, on which a small moon sits.
import { face } from './face.mjs'
import { fill, gleam, limb, line, oval, put, solid } from './pen.mjs'

const SKIN = '#ffbdd3'
const HEAD = 'M0 -126C92 -126 156 -76 158 -2C160 76 98 120 0 120S-160 76 -158 -2C-156 -76 -92 -126 0 -126Z'

/**
 * `tip` counts from the root. For (62, -62) the control point of the thick curve is about (34,
 * -31).
 */
const gill = (tip, color) => [
  limb(`M0 0Q${tip[0] * 0.55} ${tip[1] * 0.3 - 12} ${tip[0]} ${tip[1]}`, 38, color),
  line(`M10 0Q${tip[0] * 0.55} ${tip[1] * 0.3 - 12} ${tip[0]} ${tip[1]}`, 15, '#ff8fc4'),
].join('')
/**
 * `droop` is added to the y of the tips, so positive values lower them while the roots stay. The
 * roots, at most 140 out, are covered by the head, which reaches 158.
 */
const gills = (side, droop) => put(side * 140, -8, [
  put(-16, -58, gill([62, -62 + droop], '#8fb9ff')), put(-2, 40, gill([66, 14 + droop], '#8fb9ff')), put(0, -10, gill([82, -28 + droop], '#9dc1ff')),
], { flip: side < 0 })

/**
 * `wag` moves the far end sideways; the root at x 30 stays put.
 */
const tail = ({ wag = 0 }) => [
  solid(`M30 -70C96 -60 ${140 + wag} -70 ${158 + wag} -128C${186 + wag} -60 130 -8 30 -24Z`, '#a5c2ff'),
  solid(`M30 -66C86 -56 ${120 + wag} -66 ${146 + wag} -100C${150 + wag} -60 106 -28 30 -30Z`, SKIN, { ink: 0 }),
].join('')

const orbit = (d, color = '#ffc53d') => `${line(d, 26)}${line(d, 11, color)}`

export const velmi = {
  main: SKIN, limb: '#ffb3cc', hand: '#ffc4d8', belly: '#ffe6ef', headSize: 0.86,
  head: ({ droop = 0, skin = SKIN, mood = '', ...rest }) => [
    gills(-1, droop), gills(1, droop),
    solid(HEAD, skin, { depth: 14, on: mood }),
    gleam(-66, -82, 34, 14, -24, 0.6),
    [[-108, -34], [-120, -16], [-100, -14]].map(([x, y]) => fill(oval(x, y, 5), '#f58cb2', 0.8)).join(''),
    put(0, 8, face({ gap: 56, low: 42, ...rest })),
  ].join(''),
  // This half of the ring runs over the top, as the far side; `wear` has the near one.
  behind: pose => [tail(pose), pose.ring === false ? '' : orbit('M-104 -46A104 24 -8 0 1 104 -74')].join(''),
  // Shifted by -60, this half ends at -48 and -76, close to the -46 and -74 of the half in
  // `behind`, so the two meet as one ring.
  wear: () => put(0, -60, [orbit('M-106 12A106 25 -8 0 0 106 -16'), solid(oval(102, -12, 17), '#ffd45e', { ink: 8, depth: 5 })]),
}
/** Without the ring, for clothes. */
export const dressed = (wear, more = {}) => ({ ...velmi, ...more, behind: pose => tail(pose), wear: () => wear })
