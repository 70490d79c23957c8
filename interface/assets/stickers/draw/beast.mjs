// Animals that stand on two legs, put together from ears, horns, a muzzle and a tail.
import { face } from './face.mjs'
import { dark, fill, gleam, limb, line, oval, pale, put, solid } from './pen.mjs'

/**
 * The outline is centred on (0, 0) and mirrors itself, about 148 to either side and 122 up and
 * down. Ears, horns and muzzle are placed by these numbers, so a new outline means moving them
 * too.
 */
const HEAD = 'M0 -122C92 -122 146 -70 148 0C150 76 92 122 0 122S-150 76 -148 0C-146 -70 -92 -122 0 -122Z'

/** One ear, about where it grows; drawn for the right side. */
const ears = {
  round: (color, inner) => put(104, -96, [solid(oval(0, 0, 46), color), fill(oval(-2, 4, 26), inner)]),
  big: (color, inner) => put(128, -78, [solid(oval(0, 0, 66, 62), color), fill(oval(-4, 4, 42, 38), inner)]),
  floppy: color => solid('M96 -104C150 -132 194 -90 190 -20C188 40 160 60 140 44C120 20 130 -40 96 -104Z', color),
  long: (color, inner) => put(62, -100, [solid('M-34 20C-46 -60 -30 -150 4 -156C40 -156 46 -60 32 20Z', color), fill('M-14 10C-22 -50 -14 -116 4 -120C22 -116 24 -50 14 10Z', inner)], { turn: 14 }),
  side: (color, inner) => put(132, -40, [solid('M-14 -24C30 -56 84 -50 104 -26C96 14 40 30 -6 20Z', color), fill('M10 -14C36 -34 66 -32 82 -20C70 4 36 10 10 6Z', inner)]),
  pointed: (color, inner) => put(92, -84, [solid('M-44 16L12 -84Q24 -94 32 -78L54 40Z', color), fill('M-18 6L14 -54L32 26Z', inner)]),
}
const horns = {
  bull: color => solid('M74 -92C110 -96 128 -116 128 -160C160 -140 168 -90 140 -66C120 -50 96 -56 74 -66Z', color, { on: line('M112 -70L132 -98M128 -80L156 -104', 6, dark(color, 0.2)) }),
  // The same curve is drawn twice: 54 wide in the line's default colour, then 36 wide in the
  // horn's own, which leaves a rim of 9 on both sides.
  ram: color => [line('M60 -96C150 -150 206 -70 160 -16C126 20 90 -14 116 -40', 54), line('M60 -96C150 -150 206 -70 160 -16C126 20 90 -14 116 -40', 36, color), line('M104 -130L112 -96M152 -112L134 -84M184 -66L150 -62M172 -8L146 -32', 7, dark(color, 0.25))],
  goat: color => solid('M36 -104C40 -160 70 -200 116 -212C104 -170 100 -130 76 -92Z', color, { on: line('M30 -130L90 -112M48 -160L100 -146M70 -186L108 -180', 6, dark(color, 0.2)) }),
}

/**
 * The main colour alone is enough: light comes from it, and muzzle and paws come from light.
 * Defaults are worked out from left to right, so light has to stay ahead of those two.
 */
export function beast({
  main, light = pale(main, 0.6), ear = 'round', inner = '#ffb3bf', horn, hornColor = '#fff0c9', muzzle = [74, 48], muzzleColor = light, nostrils, nose = '', low = 66,
  patch = '', crest = '', mane = '', tail = '', over = '', paws = light, gap = 58, ...more
}) {
  const mirrored = drawn => (drawn ? [put(0, 0, drawn, { flip: true }), drawn] : '')
  // A nose that is handed in wins over nostrils, and nostrils win over the small dark nose with
  // its gleam.
  const snout = nose || (nostrils
    ? [fill(oval(-24, 46, 8, 6), dark(muzzleColor, 0.6)), fill(oval(24, 46, 8, 6), dark(muzzleColor, 0.6))]
    : [solid('M-21 26Q0 16 21 26Q18 48 0 50T-21 26Z', '#5b4050', { ink: 6, depth: 4 }), gleam(-7, 29, 6, 3, -8, 0.7)])
  // What is passed in more can replace the colours, belly and headSize before it, but not head and
  // behind, which come after it.
  return {
    main, limb: main, hand: paws, foot: paws, belly: light, headSize: 0.96, ...more,
    // Painted from back to front, so the head covers the roots of ears and horns. A look of [1, 0]
    // moves the muzzle 16 to the right, or 14 if it has nostrils. Pieces may be nested lists;
    // unless flattened first, joining them would put commas into the drawing.
    head: ({ look = [0, 0], ...rest }) => [
      mane, ears[ear] ? mirrored(ears[ear](main, inner)) : '', horn ? mirrored(horns[horn](hornColor)) : '',
      solid(HEAD, main, { depth: 14, on: [patch, nostrils ? '' : fill(oval(16 * look[0], 74, ...muzzle), muzzleColor, 0.95)].join('') }),
      gleam(-72, -84, 28, 11, -24, 0.45),
      nostrils ? put(14 * look[0], 0, solid(oval(0, 70, ...muzzle), muzzleColor, { depth: 8 })) : '',
      crest, put(0, 2, face({ gap, low, look, nose: [snout].flat(9).join(''), ...rest })), over,
    ].flat(9).join(''),
    // Only the default tail wags: a wag of 20 moves its tip from 136 to 156. An empty tail means
    // this default, not an animal without one.
    behind: ({ wag = 0 }) => [tail].flat(9).join('') || limb(`M50 -46Q${124 + wag} -36 ${136 + wag} -104`, 22, main),
  }
}
