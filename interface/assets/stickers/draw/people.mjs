// People, for packs that need some: skin, hair and clothes by colour.
import { face } from './face.mjs'
import { dark, gleam, oval, put, solid } from './pen.mjs'

/**
 * The front hair, the beard and the ears are fitted to this outline by fixed numbers, so a new
 * shape needs them redrawn.
 */
const HEAD = 'M0 -122C88 -122 140 -72 140 0C140 76 84 118 0 118S-140 76 -140 0C-140 -72 -88 -122 0 -122Z'
/** Hair behind the head and on it. */
const cuts = {
  long: { back: 'M-146 -40C-150 -170 150 -170 146 -40C166 50 178 80 152 118Q80 132 0 126T-152 118C-178 80 -166 50 -146 -40Z', front: 'M-150 20C-160 -190 160 -190 150 20Q130 -30 96 -64Q20 -40 -40 -78Q-96 -50 -150 20Z' },
  short: { back: '', front: 'M-148 10C-164 -190 164 -190 148 10Q128 -20 118 -56Q60 -30 -10 -74Q-60 -40 -116 -50Q-130 -20 -148 10Z' },
  curls: { back: 'M-140 60C-210 40 -200 -30 -170 -50C-190 -110 -120 -160 -80 -140C-50 -190 50 -190 80 -140C120 -160 190 -110 170 -50C200 -30 210 40 140 60Z', front: 'M-146 0C-170 -60 -120 -110 -90 -104C-70 -150 70 -150 90 -104C120 -110 170 -60 146 0Q120 -50 90 -54Q60 -84 30 -60Q0 -90 -30 -60Q-60 -84 -90 -54Q-120 -50 -146 0Z' },
  bun: { back: 'M-60 -120C-70 -210 70 -210 60 -120Z', front: 'M-148 20C-160 -180 160 -180 148 20Q128 -50 60 -84Q0 -60 -60 -84Q-128 -50 -148 20Z' },
  beard: { back: '', front: 'M-148 10C-164 -180 164 -180 148 10Q128 -40 110 -62Q0 -84 -110 -62Q-128 -40 -148 10Z' },
}
/**
 * `trousers` defaults to `shirt` and must therefore stay after it in the list. `figure` takes
 * `sleeve` for the arms before `limb`, so the arms are clothed while the hands keep the colour of
 * the skin.
 */
export const person = ({ skin = '#ffd7b5', hair = '#7a4a33', cut = 'short', shirt = '#7a9bff', trousers = shirt, shoes = '#5b4a6b', wear = '', behind = '' } = {}) => ({
  main: shirt, sleeve: shirt, limb: skin, hand: skin, trousers, foot: shoes, belly: '', headSize: 0.98,
  // Both return the piece given at creation and ignore the pose, so it looks the same sitting and
  // standing.
  behind: () => behind, wear: () => wear,
  // Painted from back to front: hair behind, ears, skull, beard, face, hair in front, then
  // `headOn`. The beard must come before the face or it would cover the mouth, and the front hair
  // comes after it and can overlap the brows. `cut` has to be a key of `cuts`; any other name
  // throws.
  head: ({ headOn = '', ...look }) => [
    cuts[cut].back ? solid(cuts[cut].back, dark(hair, 0.12), { depth: 8 }) : '',
    [-1, 1].map(side => solid(oval(side * 138, 14, 22, 27), skin, { depth: 5 })),
    solid(HEAD, skin, { depth: 12 }),
    cut === 'beard' ? solid('M-140 6Q-110 44 -56 34Q0 14 56 34Q110 44 140 6C150 150 60 176 0 176S-150 150 -140 6Z', hair) : '',
    put(0, 14, face({ gap: 52, low: 44, ...look })),
    solid(cuts[cut].front, hair), gleam(-60, -110, 30, 9, -18, 0.35), headOn,
  ].flat().join(''),
})
