// The little sinner: horns, bat wings and a tail with an arrow.
import { face } from './face.mjs'
import { fill, gleam, limb, line, put, solid } from './pen.mjs'

/**
 * Colour of body, limbs and tail. The head only takes it as a default.
 */
const SKIN = '#ff6a5e'
const HEAD = 'M0 -118C90 -118 148 -66 148 2C148 76 88 120 0 120S-148 76 -148 2C-148 -66 -90 -118 0 -118Z'
export const imp = {
  main: SKIN, limb: SKIN, hand: '#ff8479', belly: '#ffd0b8', headSize: 0.98,
  // `skin` recolours head and ears but not the body. `hat` is taken out here because `figure`
  // draws it itself; `look` holds all remaining options, the direction of the eyes among them.
  // Ears and horns come before the skull, which hides their lower ends.
  head: ({ skin = SKIN, hat, ...look }) => [
    [-1, 1].map(side => put(side * 138, 0, solid('M-16 -30L64 -44Q74 -42 68 -30L14 36Z', skin, { on: fill('M0 -16L46 -32L8 20Z', '#ffb0a0') }), { flip: side < 0 })),
    [-1, 1].map(side => put(side * 70, -92, solid('M-34 8C-30 -30 -20 -66 22 -88Q36 -92 34 -78C30 -50 38 -20 40 20Z', '#ffd76b', { on: line('M-30 -22L40 -14M-20 -50L36 -44', 7, '#e9a93c') }), { flip: side < 0 })),
    solid(HEAD, skin, { depth: 14 }), gleam(-70, -76, 30, 12),
    solid('M-30 -112Q-16 -150 14 -154Q4 -136 16 -126Q34 -140 48 -134Q36 -120 30 -106Z', '#a8324a', { depth: 4 }),
    put(0, 6, face({ gap: 54, low: 44, ...look })),
  ].flat(9).join(''),
  // `wag` moves the tail's end and the arrow by the same amount, so they stay joined. The arrow
  // sits 16 above the end, so that its notch covers the tail.
  behind: ({ wag = 0 }) => [
    [-1, 1].map(side => put(side * 56, -112, solid('M0 0C30 -60 84 -74 130 -58C108 -42 112 -18 118 6C92 -6 74 4 66 26C46 10 24 14 8 34Z', '#b23a55'), { flip: side < 0 })),
    limb(`M40 -40Q130 -10 ${140 + wag} -70`, 15, SKIN), put(140 + wag, -86, solid('M0 -34L26 8Q0 -4 -26 8Z', '#b23a55', { depth: 4 }), { turn: 8 }),
  ].flat(9).join(''),
}
