// The kitten Tumbel, and all other cats by their fur.
import { face } from './face.mjs'
import { dark, fill, gleam, limb, line, oval, put, solid } from './pen.mjs'

const SKULL = 'M0 -126C104 -126 162 -72 162 4C162 78 96 120 0 120S-162 78 -162 4C-162 -72 -104 -126 0 -126Z'
/**
 * Drawn once at load and handed to `face`, which paints it before the mouth. A caller may pass
 * another `nose` to `head`.
 */
const NOSE = `${fill('M-14 32H14Q9 48 0 48T-14 32Z', '#e2627a')}${line('M-14 32H14Q9 48 0 48T-14 32Z', 6)}`

/**
 * Stands in only when `cat` is called with no argument at all. A call with just `main` gets no
 * `light` from here.
 */
const GINGER = { main: '#f8b266', light: '#fff0da', stripe: '#d98a3d' }

/** `patch` is painted on the skull, `stripe` is the colour of its three stripes (none without). */
export function cat({ main, light, stripe, patch = '', inner = '#ff9fb0', paws = light, tailTip = main } = GINGER) {
  // Drawn for the right side. The turn lies inside the flip, so a positive angle leans both ears
  // outwards; on the outer `put` it would turn both the same way on the page.
  const ear = (side, turn) => put(side * 96, -70, put(0, 0, [
    solid('M-52 20L22 -92Q36 -104 42 -84L62 44Z', main), fill('M-20 10L24 -58L40 28Z', inner),
  ], { turn }), { flip: side < 0 })
  // The cast that `figure` reads. It has no `wear` of its own, and `figure` then draws nothing for
  // it.
  return {
    main, limb: main, hand: paws, belly: light, headSize: 0.94,
    // Patch, muzzle, `skullOn` and stripes are all painted through `on` and cut off at the skull,
    // so they may reach beyond it: the stripes start at -132, above its top at -126. The muzzle
    // follows `look` by 18 sideways and the stripes by 10. The mouth `cat` is only a default,
    // since `rest` comes after it.
    head: ({ ears = 0, look = [0, 0], cheekSize = 0, nose = NOSE, whiskers = true, skullOn = '', ...rest }) => [
      ear(-1, ears), ear(1, ears),
      solid(SKULL, main, { depth: 14, on: [
        patch, fill(oval(18 * look[0], 78 + 8 * look[1], 74 + cheekSize, 50 + cheekSize / 2), light, 0.85), skullOn,
        stripe ? put(10 * look[0], 0, line('M0 -132V-88M-38 -132L-32 -96M38 -132L32 -96', 15, stripe)) : '',
      ].join('') }),
      gleam(-76, -86, 32, 12, -24, 0.5),
      whiskers ? line('M-134 34L-190 24M-132 56L-186 66M134 34L190 24M132 56L186 66', 6) : '',
      put(0, 4, face({ gap: 58, low: 62, nose, mouth: 'cat', look, ...rest })),
    ].join(''),
    behind: ({ wag = 0, sit, puffed = 0 }) => {
      // Swinging to either side lifts the tip by a third of the way: sitting, a `wag` of 30 gives
      // [158, -88] and -30 gives [98, -88].
      const end = sit ? [128 + wag, -78 - Math.abs(wag) / 3] : [132 + wag, -128 - Math.abs(wag) / 3]
      // `puffed` widens the tail by its full value and the tip's radius by half, so 20 gives 48
      // and 27. The tip is a piece of its own only when its colour differs from `main`.
      return [
        limb(`M50 ${sit ? -34 : -46}Q${124 + wag} ${sit ? -22 : -36} ${end[0]} ${end[1]}`, 28 + puffed, dark(main, 0.1)),
        tailTip === main ? '' : put(end[0], end[1], solid(oval(0, 0, 17 + puffed / 2), tailTip, { depth: 4 })),
      ].join('')
    },
  }
}
export const kitten = cat()
/**
 * Patches use the skull's coordinates and may be larger than it, since `head` cuts them off.
 * Several can be joined as strings, the later one lying on top, as in `calico`.
 */
export const furs = {
  green: cat({ main: '#b9d67c', light: '#eef5cf', stripe: '#8fae52' }),
  pale: cat({ main: '#f8dcb8', light: '#fff7ea', stripe: '#e0b78a' }),
  grey: cat({ main: '#a9b4c6', light: '#eef2f8', stripe: '#7d8aa1' }),
  white: cat({ main: '#fbf7f2', light: '#ffffff', paws: '#ffffff' }),
  black: cat({ main: '#5d5176', light: '#b3a6cf', paws: '#75689a', inner: '#c77b9c' }),
  tuxedo: cat({ main: '#524a63', light: '#fdfbff', patch: fill('M-22 -130Q0 -20 -70 60V140H70V60Q0 -20 22 -130Z', '#fdfbff') }),
  cream: cat({ main: '#ffe3b8', light: '#fffaf0', stripe: '#eebd80' }),
  siam: cat({ main: '#f6e7d3', light: '#8b6a5c', paws: '#8b6a5c', inner: '#b98b7c', tailTip: '#8b6a5c', patch: fill(oval(0, 40, 92, 74), '#a98672') }),
  calico: cat({ main: '#fffaf3', light: '#ffffff', patch: fill(oval(-110, -70, 92, 84), '#f5a552') + fill(oval(122, -60, 84, 76), '#5f5470') }),
  pink: cat({ main: '#ffc2dc', light: '#fff0f7', stripe: '#f78fbb' }),
  brown: cat({ main: '#b98661', light: '#f3dfc8', stripe: '#85583b' }),
  blue: cat({ main: '#8fa6c9', light: '#dfe9f7' }),
}
