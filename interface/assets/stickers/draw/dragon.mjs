// Little dragons, by colour.
import { face } from './face.mjs'
import { dark, fill, gleam, limb, line, oval, pale, put, solid } from './pen.mjs'

/**
 * Outline of the skull about (0, 0), from -120 to 126 in height. The figure's `hat` and the horns,
 * crest and face below are all placed by the same origin.
 */
const HEAD = 'M0 -120C84 -120 134 -72 138 -10C168 6 170 60 140 84C104 122 50 126 0 126S-104 122 -140 84C-170 60 -168 6 -138 -10C-134 -72 -84 -120 0 -120Z'
/**
 * One wing for the right side with its root at (0, 0); `behind` flips it for the left. Open, its
 * tip is at (200, -150), folded at (118, -104). The second piece redraws the leading edge and the
 * ribs in a darker tone.
 */
const wing = (color, open) => [
  solid(open ? 'M0 0C40 -90 110 -150 200 -150C176 -110 190 -80 206 -50C170 -60 146 -46 140 -10C108 -34 80 -24 66 8C46 -10 20 -4 0 20Z' : 'M0 0C20 -60 60 -100 118 -104C104 -76 114 -56 124 -34C98 -40 84 -28 80 -2C56 -18 34 -12 22 10Z', color, { depth: 6 }),
  line(open ? 'M0 0Q80 -90 200 -150M30 -20Q90 -50 140 -10M30 -24Q110 -80 206 -50' : 'M0 0Q50 -60 118 -104M14 -12Q60 -30 80 -2', 6, dark(color, 0.28)),
]
/**
 * Returns a cast for `figure`. `main` and `light` must be six-digit hex colours, because `dark`
 * and `pale` read the channels at fixed positions. `second` defaults to a darker `main` and
 * colours ears, crest and wings.
 */
export const dragon = (main, light, horn = '#fff0c9', second = dark(main, 0.18)) => ({
  main, limb: main, hand: pale(main, 0.25), belly: light, headSize: 0.98,
  // Four folds across the belly, widest at the second: half widths are 31, 34, 31 and 28. Each
  // sags 6 in its middle, half the offset of its control point.
  wear: () => [-112, -88, -64, -40].map((y, i) => line(`M${-34 + 3 * Math.abs(i - 1)} ${y}Q0 ${y + 12} ${34 - 3 * Math.abs(i - 1)} ${y}`, 5, dark(light, 0.14))).join(''),
  // Ears and horns come before the skull so that it covers their roots. Snout and nostrils shift
  // by 14 for a full sideways look, as much as `face` moves itself, so they stay together. `rest`
  // is spread last and can replace the cheek colour or the spacing.
  head: ({ look = [0, 0], fume = '', ...rest }) => [
    [-1, 1].map(side => put(side * 126, -34, solid('M-10 -24Q30 -60 78 -52Q60 -34 76 -14Q50 -14 52 10Q24 4 0 22Z', second, { depth: 5 }), { flip: side < 0 })),
    [-1, 1].map(side => put(side * 66, -96, solid('M-26 14C-26 -20 -14 -58 20 -84Q32 -88 30 -74C26 -46 30 -16 32 20Z', horn, { depth: 6, on: line('M-30 -10L40 -2M-20 -36L36 -30', 6, dark(horn, 0.2)) }), { flip: side < 0 })),
    solid(HEAD, main, { depth: 14, on: fill(oval(14 * look[0], 92, 104, 62), light, 0.9) }),
    [0, -28, 28].map((x, i) => solid(`M${x - 15} ${i ? -108 : -114}L${x} ${i ? -140 : -158}L${x + 15} ${i ? -108 : -114}Z`, second, { depth: 4 })),
    gleam(-70, -76, 28, 12), put(14 * look[0], 48 + 6 * look[1], [fill(oval(-22, 0, 7, 5), dark(main, 0.5)), fill(oval(22, 0, 7, 5), dark(main, 0.5))]),
    put(0, -8, face({ gap: 58, low: 86, look, cheek: dark(main, 0.5), ...rest })), fume,
  ].flat(9).join(''),
  // `wag` shifts the tail's curve, end and tip together while its root stays at (40, -44).
  // `figure` paints this before legs and trunk, which hide the roots.
  behind: ({ wag = 0, wings = false }) => [
    [-1, 1].map(side => put(side * 44, -112, wing(second, wings), { flip: side < 0 })),
    limb(`M40 -44Q${130 + wag} -10 ${158 + wag} -76`, 34, main), put(162 + wag, -96, solid('M0 -40L32 8Q0 -6 -32 8Z', horn, { depth: 4 }), { turn: 14 }),
  ].flat(9).join(''),
})
export const dragons = {
  green: dragon('#7fcf6e', '#fff3c4'), blue: dragon('#6cb8f5', '#eaf6ff', '#ffe08a'), violet: dragon('#b391f2', '#f6eaff', '#ffd76b'),
  red: dragon('#ff7a63', '#ffe6c4'), teal: dragon('#56cbb8', '#e6fff4', '#ffd1a1'), pink: dragon('#ff9fc6', '#fff0f6', '#fff0c9'), yellow: dragon('#ffc94f', '#fff6d9', '#ff9a5c'),
}
