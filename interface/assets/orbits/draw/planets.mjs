/*
 * Makes the parts of each planet's picture: raw pixels from `ball`, and for some of them SVG text
 * to lay behind or before. A planet's function sets up its noise and colours once and hands `ball`
 * a `surface` function, which is called for each pixel on the ball and again for its neighbours
 * where there is relief. Nothing is painted until the function is called, and fixed seeds make
 * every call give the same picture. Points on a surface have y going up and z toward the viewer,
 * while the SVG texts count 256 units with y going down.
 */
import { ball } from './ball.mjs'
import { along, clamp, cloudsFrom, dot, mix, noiseFrom, randomFrom, rgb, ridgesFrom, step, unit } from './noise.mjs'

// Each kind differs from the others in outline or pattern too: in lists they are ten pixels wide.

const colors = (...hexes) => hexes.map(rgb)
/**
 * Spreads points over the unit ball along a spiral from top to bottom, each nudged a little so
 * that no grid shows.
 */
const points = (count, seed) => {
  const random = randomFrom(seed)
  return Array.from({ length: count }, (_, i) => {
    // The half keeps y off the poles: of 46 points the first lies at 1 - 1/46, about 0.978, so
    // `flat` is never 0.
    const y = 1 - (2 * (i + 0.5)) / count
    const turn = i * 2.39996 + random() * 0.9
    const flat = Math.sqrt(1 - y * y)
    // The nudge in height takes the point off the sphere, and `unit` brings it back.
    return unit([flat * Math.cos(turn), y + (random() - 0.5) * 0.25, flat * Math.sin(turn)])
  })
}
/** Turns a point about the axis of sight, so that bands don't lie level. */
const leaning = (degrees, surface) => {
  // The point is turned one way, so the pattern appears turned the other: positive degrees lean it
  // counterclockwise. Only the pattern leans; `ball` still lights the unturned point.
  const [c, s] = [Math.cos((Math.PI * degrees) / 180), Math.sin((Math.PI * degrees) / 180)]
  return ([x, y, z]) => surface([x * c + y * s, y * c - x * s, z])
}

/** Blue, with a golden ring. */
function velmo() {
  const clouds = cloudsFrom(3)
  const tones = colors('#1738d8', '#2b4eff', '#4f7dff', '#2446f0', '#7fa6ff', '#2b4eff', '#1434cc')
  const gold = colors('#ffcf7a', '#ffb443', '#ffe0a3', '#ffa726')
  return {
    pixels: ball({
      radius: 0.67,
      surface: leaning(-20, ([x, y, z]) => ({ color: along(tones, 0.5 + 0.5 * (y + 0.12 * clouds(x * 1.6, y * 5, z * 1.6))) })),
      air: rgb('#a9c4ff'),
      ring: {
        normal: [0.31, 0.84, 0.4],
        inner: 0.79,
        outer: 0.99,
        // A thin gap in the ring: with these edges, parts 0.6 to 0.68 lie at 0.91 to 0.926 from
        // the centre.
        color: part => [...along(gold, part), part > 0.6 && part < 0.68 ? 0.25 : 1],
      },
    }),
  }
}

/** Seas, land and clouds. */
function teal() {
  const [land, clouds] = [cloudsFrom(11, 6), cloudsFrom(5, 5)]
  return {
    pixels: ball({
      surface: ([x, y, z]) => {
        // One noise decides sea, shore and land. The coast is the narrow step from 0.08 to 0.1;
        // from 0.09 on, the land goes from sand to green, which it reaches at about 0.26.
        const ground = land(x * 1.35 + 4, y * 1.35, z * 1.35)
        const sea = along(colors('#057a68', '#0fae8e', '#3fe0bd'), 0.5 + 1.6 * (ground + 0.1))
        const shore = along(colors('#f5e6a8', '#c9d977', '#7fb24a'), (ground - 0.09) * 6)
        const color = mix(sea, shore, step(0.08, 0.1, ground))
        // Noise shifts the place where the noise is read, which curls the clouds; the larger
        // factor on y flattens them into streaks.
        const cover = clouds(x * 1.5 + 0.7 * clouds(x, y, z), y * 3.6, z * 1.5 + 9)
        // Only the top has ice, and its edge follows the ground a little.
        const ice = step(0.8, 0.86, y + 0.06 * ground)
        // The larger of the two counts, so clouds over ice don't push the mix beyond white.
        return { color: mix(color, [1, 1, 1], Math.max(0.94 * step(0.1, 0.26, cover), ice)) }
      },
      air: rgb('#9ffbe4'),
      gloss: 0.35,
    }),
  }
}

/** A ball of ice, cut like a gem. */
function mint() {
  const faces = points(46, 21)
  return {
    pixels: ball({
      // Each point belongs to the face whose direction is nearest. The `face` given back is almost
      // that direction, and `ball` lights by it instead of by the point, so a whole facet has
      // nearly one brightness.
      surface: point => {
        const near = faces.map(face => dot(face, point)).sort((a, b) => b - a)
        // The same product is worked out again from the same numbers, so the exact comparison
        // finds its face.
        const face = faces.find(face => dot(face, point) === near[0])
        // On the border of two faces both products are equal. The edge is full up to a difference
        // of 0.006 and gone at 0.022.
        const edge = 1 - step(0.006, 0.022, near[0] - near[1])
        // Scatters the tones over the faces: the first four get 0, 0.381, 0.762 and 0.143.
        const tone = (faces.indexOf(face) * 0.381) % 1
        return {
          face: unit(mix(point, face, 0.93)),
          color: mix(along(colors('#8ff0bd', '#c2fbdc', '#5fd79b'), tone), [1, 1, 1], 0.7 * edge),
        }
      },
      night: 0.4,
      gloss: 0.7,
    }),
  }
}

/** A giant of gas in broad stripes, with a storm. */
function amber() {
  const clouds = cloudsFrom(8)
  const tones = colors('#a8501a', '#ffb443', '#fff0cf', '#d97a26', '#fff3d9', '#ffb443', '#b4551a', '#ffd48a', '#c4651f')
  return {
    pixels: ball({
      surface: leaning(-14, ([x, y, z]) => {
        // A distance in an oval 0.3 wide and 0.17 high to each side of its middle: 0 there, 1 on
        // its outline.
        const storm = Math.hypot((x - 0.28) / 0.3, (y + 0.3) / 0.17)
        // The second part makes rings around the storm, which fade with distance.
        const swirl = 0.1 * clouds(x * 2.2, y * 6, z * 2.2) + 0.05 * Math.exp(-storm) * Math.sin(9 * storm)
        const stripes = along(tones, 0.5 + 0.52 * (y + swirl))
        // From the middle outward: a bright core below 0.55, a dark rim, and the stripes again
        // from 0.85 to 1.05.
        return { color: mix(rgb(storm < 0.55 ? '#ff7a3c' : '#c93f12'), stripes, step(0.85, 1.05, storm)) }
      }),
      air: rgb('#ffe2ae'),
    }),
  }
}

/** Pink, with craters and a moon. */
function rose() {
  const random = randomFrom(77)
  // Each is a direction and a radius in radians: three large ones placed toward the viewer, and
  // small ones of 0.07 to 0.16 all around.
  const craters = [
    [unit([-0.3, 0.25, 0.85]), 0.36],
    [unit([0.42, -0.2, 0.8]), 0.3],
    [unit([-0.25, -0.6, 0.7]), 0.24],
    ...points(26, 5).map(place => [place, 0.07 + 0.09 * random()]),
  ]
  const rough = cloudsFrom(13)
  const surface = point => {
    let [height, floor] = [0.05 * rough(point[0] * 3, point[1] * 3, point[2] * 3), 0]
    for (const [place, size] of craters) {
      // The angle from the middle of the crater, 1 at its rim. Rounding can carry the product just
      // past 1, where `acos` would give NaN; hence the clamp.
      const far = Math.acos(clamp(dot(place, point), -1, 1)) / size
      // This far out the rim has faded to less than a ten-thousandth and the bowl has ended, so
      // skipping changes nothing to be seen.
      if (far > 1.5) continue
      // A raised rim and a sunken floor, both in proportion to the size: at 0.36 they reach about
      // 0.108 up and down.
      height += size * (0.3 * Math.exp(-(((far - 1) / 0.16) ** 2)) - 0.3 * (1 - step(0.6, 1, far)))
      // The larger value, so that overlapping craters aren't darkened twice.
      floor = Math.max(floor, 1 - step(0.82, 0.98, far))
    }
    return { height, color: mix(rgb('#ff7f95'), rgb('#b3203f'), 0.8 * floor) }
  }
  // The planet is small and moved to the lower left to leave room for the moon, which ends at 0.72
  // + 0.25 = 0.97, just inside the picture.
  return {
    pixels: ball({ radius: 0.76, center: [-0.2, -0.2], surface, relief: 0.9, air: rgb('#ffc2cd') }),
    over: ball({ radius: 0.25, center: [0.72, 0.72], surface: () => ({ color: rgb('#ffd3c2') }), night: 0.4 }),
  }
}

/** By night: a crescent, and the lights of towns. */
function indigo() {
  const [land, towns] = [cloudsFrom(31), noiseFrom(6)]
  // Daylight is painted by the surface itself from this direction. With `night` at 1 the shading
  // of `ball` only goes from 1 to 1.12 and can't hide it.
  const day = unit([-0.76, 0.6, 0.1])
  return {
    pixels: ball({
      surface: point => {
        const [x, y, z] = point
        const ground = step(-0.02, 0.05, land(x * 1.7, y * 1.7, z * 1.7))
        const sun = dot(point, day)
        // Towns need land, a peak of the fine noise, and dark: full where `sun` is 0 or less, none
        // from 0.3.
        const light = ground * step(0.42, 0.62, towns(x * 14, y * 14, z * 14)) * step(0.3, 0, sun)
        const tones = [mix(rgb('#0c1152'), rgb('#232f9c'), ground), ...colors('#5468ff', '#a3b5ff', '#d3dcff')]
        // The night colour holds up to a `sun` of 0.32, and the brightest tone begins at 0.74.
        return { color: mix(along(tones, (sun - 0.32) / 0.42), rgb('#ffcf5e'), light) }
      },
      night: 1,
      air: rgb('#93a4ff'),
      halo: 0.1,
    }),
  }
}

/** Lying on its side, with a ring that stands upright. */
function violet() {
  const clouds = cloudsFrom(17)
  const tones = colors('#6a1fa8', '#b052e6', '#d58bff', '#9a3ad6', '#e9b8ff', '#b052e6', '#7a28bd')
  const ice = colors('#e2a8ff', '#f6d4ff', '#b766f0')
  return {
    pixels: ball({
      radius: 0.62,
      surface: leaning(68, ([x, y, z]) => ({ color: along(tones, 0.5 + 0.5 * (y + 0.2 * clouds(x * 1.8, y * 3, z * 1.8))) })),
      air: rgb('#f0ccff'),
      ring: { normal: [0.9, -0.3, 0.3], inner: 0.8, outer: 0.98, color: part => [...along(ice, part), 0.95] },
    }),
  }
}

/** A black crust, and fire in its cracks. */
function red() {
  const [cracks, crust] = [ridgesFrom(4, 3), cloudsFrom(9)]
  return {
    pixels: ball({
      radius: 0.84,
      surface: ([x, y, z]) => {
        // Pushes the cracks sideways, so they wander.
        const bend = 0.35 * crust(x * 2, y * 2, z * 2)
        const heat = step(0.62, 0.93, cracks(x * 1.25 + bend, y * 1.25 + 3, z * 1.25 - bend))
        // `ball` adds the glow after its shading, so the cracks burn on the dark side too. Even
        // cold crust has a trace of red.
        return {
          color: mix(rgb('#5a0d10'), rgb('#2a0508'), 0.5 + crust(x * 4, y * 4, z * 4)),
          glow: along([[0.12, 0, 0], ...colors('#e81c24', '#ff5a1f', '#ffc23c', '#fff3b0')], heat),
        }
      },
      air: rgb('#ff4a36'),
      halo: 0.16,
    }),
  }
}

/** The icy head of a comet. */
function comet() {
  const rock = cloudsFrom(23)
  return {
    pixels: ball({
      radius: 0.72,
      surface: point => {
        // One noise gives both relief and colour, so heights are pale and hollows blue.
        const height = rock(point[0] * 1.6, point[1] * 1.6, point[2] * 1.6)
        return { height, color: along(colors('#0f86d6', '#3cc4f5', '#d8f8ff', '#ffffff'), 0.45 + 1.5 * height), glow: [0.05, 0.12, 0.15] }
      },
      relief: 0.35,
      night: 0.45,
      air: rgb('#8fe9ff'),
      halo: 0.28,
    }),
  }
}

/**
 * A star with four points `size` from its middle. The curves are drawn in toward `thin`: for size
 * 50 their control points lie 8.5 off the middle.
 */
const spark = (x, y, size) => {
  const thin = size * 0.17
  return `<path d="M${x} ${y - size}Q${x + thin} ${y - thin} ${x + size} ${y}Q${x + thin} ${y + thin} ${x} ${y + size}Q${x - thin} ${y + thin} ${x - size} ${y}Q${x - thin} ${y - thin} ${x} ${y - size}Z"/>`
}

/** Dark glass with stars in it, one of them outside. */
function constellation() {
  const haze = cloudsFrom(41)
  // In SVG units, and in the order of the line. The line ends at the third star again, which
  // closes a loop and leaves the first two as its handle.
  const stars = [[58, 118], [92, 84], [124, 126], [168, 112], [176, 164], [122, 190]]
  return {
    pixels: ball({
      radius: 0.8,
      center: [-0.08, -0.1],
      surface: ([x, y, z]) => ({ color: along(colors('#34107a', '#7a2fe0', '#d565ff'), 0.42 + 1.1 * haze(x * 1.4, y * 1.4, z * 1.4)) }),
      night: 0.45,
      air: rgb('#ecc9ff'),
      halo: 0.12,
      gloss: 0.6,
    }),
    front: `<polyline points="${stars.join(' ')} 124,126" fill="none" stroke="#fff" stroke-opacity=".75" stroke-width="4" stroke-linejoin="round"/>
      <g fill="#fff">${stars.map(([x, y], i) => `<circle cx="${x}" cy="${y}" r="${i % 2 ? 7 : 10}"/>`).join('')}
</g>
      <g fill="#ffcf4a" stroke="#5a1bb0" stroke-width="7" stroke-linejoin="round" paint-order="stroke">${spark(200, 56, 50)}</g>`,
  }
}

/** Gold, and crowned. */
function crown() {
  const metal = cloudsFrom(51)
  const jewel = (x, y, color, size = 9) =>
    `<circle cx="${x}" cy="${y}" r="${size}" fill="${color}" stroke="#8a4a00" stroke-width="3"/><circle cx="${x - size / 3}" cy="${y - size / 3}" r="${size / 3}" fill="#fff" opacity=".85"/>`
  // Moved down to make room for the crown; its lower edge is at -0.27 - 0.71 = -0.98.
  return {
    pixels: ball({
      radius: 0.71,
      center: [0, -0.27],
      surface: leaning(-12, ([x, y, z]) => ({
        color: along(colors('#e07a00', '#ffb82e', '#ffe08a', '#ff9f1a', '#ffeab0', '#f08c0a'), 0.5 + 0.55 * (y + 0.16 * metal(x * 1.6, y * 4, z * 1.6))),
      })),
      air: rgb('#fff3c9'),
      gloss: 0.5,
    }),
    front: `<linearGradient id="gold" x2="1"><stop stop-color="#ffe27a"/><stop offset=".4" stop-color="#fff3b8"/><stop offset=".7" stop-color="#ffc02e"/><stop offset="1" stop-color="#d98800"/></linearGradient>
      <g transform="translate(20 -6) scale(.84)"><path d="M60 122L42 42L88 78L128 16L168 78L214 42L196 122Q128 144 60 122Z" fill="url(#gold)" stroke="#9c5a00" stroke-width="6" stroke-linejoin="round"/>
      <path d="M62 106Q128 126 194 106" fill="none" stroke="#9c5a00" stroke-opacity=".55" stroke-width="5"/>
      ${jewel(42, 40, '#ff5d73')}${jewel(128, 17, '#4f9dff', 11)}${jewel(214, 40, '#ff5d73')}${jewel(128, 92, '#e8344e', 11)}${jewel(88, 96, '#35d39a', 7)}${jewel(168, 96, '#35d39a', 7)}</g>`,
  }
}

/** A gear with a molten core. */
function builder() {
  const [teeth, outer, root] = [9, 124, 98]
  // Turn 0 points up and grows clockwise.
  const at = (radius, turn) => `${(128 + radius * Math.sin(turn)).toFixed(1)} ${(128 - radius * Math.cos(turn)).toFixed(1)}`
  const wheel = Array.from({ length: teeth }, (_, i) => {
    // A tooth has a ninth of the circle, 40 degrees: 0.19 to each side makes its tip about 15
    // degrees wide, 0.29 its foot about 23. The rest is the gap to the next one.
    const turn = part => (2 * Math.PI * (i + part)) / teeth
    return [at(root, turn(-0.29)), at(outer, turn(-0.19)), at(outer, turn(0.19)), at(root, turn(0.29))].join('L')
  })
  const fire = cloudsFrom(61)
  return {
    back: `<linearGradient id="steel" x2=".8" y2="1"><stop stop-color="#ffe0b8"/><stop offset=".35" stop-color="#ff9a3c"/><stop offset="1" stop-color="#8f3c08"/></linearGradient>
      <path d="M${wheel.join('L')}Z" fill="url(#steel)" stroke="#6b2a04" stroke-width="5" stroke-linejoin="round"/>
      <circle cx="128" cy="128" r="76" fill="#3a1402"/>`,
    pixels: ball({
      radius: 0.53,
      surface: ([x, y, z]) => ({
        color: along(colors('#d93a00', '#ff7a1a', '#ffc23c', '#fff4c0'), 0.55 + 1.2 * fire(x * 1.7, y * 1.7, z * 1.7)),
        glow: [0.18, 0.08, 0],
      }),
      night: 0.6,
      air: rgb('#fff0a8'),
    }),
  }
}

/** What stands `back`, the planet's `pixels`, those `over` it, and what is in `front`. */
export const planets = { velmo, teal, mint, amber, rose, indigo, violet, red, comet, constellation, crown, builder }
