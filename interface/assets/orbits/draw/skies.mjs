/*
 * Makes the sky behind each orbit in two parts: soft clouds as opaque pixels, and stars and lines
 * as SVG text. A sky's function describes its light as a function of place, which `clouds` calls
 * for each pixel, and often gives `stars` the same shape so that they gather in it or keep out of
 * it. Places are measured in widths of the picture in both directions, with y going down. Fixed
 * seeds make the same orbit give the same sky.
 */
import { clamp, cloudsFrom, mix, randomFrom, rgb, ridgesFrom, step } from './noise.mjs'

// Names, texts and buttons lie over it: nothing in it is bright for long, and its upper quarter is shaded.

export const SKY = { width: 896, height: 1568 }
/** Clouds are soft: they are drawn at half the size. */
export const CLOUDS = { width: SKY.width / 2, height: SKY.height / 2 }
/** `y` goes from 0 to this, `x` from 0 to 1. */
const DEEP = SKY.height / SKY.width

/**
 * Moves each part toward 1 and so can't overshoot while `light` and `part` lie in 0 to 1: 0.5
 * under full light at a half becomes 0.75.
 */
const lighten = (color, light, part) => color.map((value, i) => value + (1 - value) * light[i] * part)

/**
 * The ground of an orbit's colours with what `glow` puts into it: colours with how much there is of each at a place,
 * and how much of it all is `dark` dust.
 */
function clouds({ space: [top, low] }, glow) {
  const [above, below] = [rgb(top), rgb(low)]
  const data = new Uint8ClampedArray(4 * CLOUDS.width * CLOUDS.height)
  for (let row = 0; row < CLOUDS.height; row++)
    for (let column = 0; column < CLOUDS.width; column++) {
      // Both are divided by the width, so shapes aren't stretched in the tall picture.
      const [x, y] = [column / CLOUDS.width, row / CLOUDS.width]
      const { lights, dark = 0 } = glow(x, y)
      // The ground changes slightly aslant: at the left edge the middle tone lies at y = 1.05,
      // further right it lies higher.
      let color = mix(above, below, clamp((y + 0.35 * x) / (DEEP + 0.35)))
      // The order of the lights makes no difference, as each takes its share of what is left to
      // white.
      for (const [light, part] of lights) color = lighten(color, light, clamp(part))
      // Dust darkens last, over ground and lights together, and the pixel stays opaque.
      data.set([...color.map(part => 255 * part * (1 - clamp(dark))), 255], 4 * (row * CLOUDS.width + column))
    }
  return data
}

/** Small ones, and some that shine; `where` says how likely one is at a place. */
function stars({ dot }, seed, { many = 240, where = () => 1 } = {}) {
  const random = randomFrom(seed)
  const drawn = []
  // Places are drawn until enough are kept, so `where` must be above 0 over some of the picture,
  // or this never ends. A large star adds two entries, its shine and itself, so there are somewhat
  // fewer stars than `many`.
  while (drawn.length < many) {
    const [x, y, chance] = [random(), random() * DEEP, random()]
    if (chance > where(x, y)) continue
    const large = random() > 0.94
    const size = large ? 1.6 + 1.5 * random() : 0.5 + 0.9 * random()
    // The height is in widths too, so both are multiplied by the width.
    const [cx, cy] = [x, y].map(part => (part * SKY.width).toFixed(1))
    if (large) drawn.push(`<circle cx="${cx}" cy="${cy}" r="${(size * 6).toFixed(1)}" fill="url(#shine)" opacity=".6"/>`)
    drawn.push(`<circle cx="${cx}" cy="${cy}" r="${size.toFixed(1)}" fill="#fff" opacity="${(0.3 + 0.6 * random()).toFixed(2)}"/>`)
  }
  // `shine` takes the orbit's own colour. Other drawings may use it if they are joined to this
  // text.
  return `<radialGradient id="shine"><stop stop-color="${dot}"/><stop offset="1" stop-color="${dot}" stop-opacity="0"/></radialGradient>${drawn.join('')}`
}

/** How near a place is to a band of this width along y = at + slope · x. */
const band = (x, y, at, slope, width) => Math.exp(-(((y - at - slope * x) / width) ** 2))

/** The Milky Way, from corner to corner. */
function velmo(orbit) {
  const [fog, warp, dust] = [cloudsFrom(1), cloudsFrom(2, 3), ridgesFrom(3)]
  const [blue, pink] = [rgb('#3f62ff'), rgb('#d98cff')]
  // Without the warp the middle runs from y = 1.5 at the left edge to 0.45 at the right.
  const way = (x, y) => band(x, y + 0.16 * warp(x * 2, y * 2), 1.5, -1.05, 0.34)
  return {
    pixels: clouds(orbit, (x, y) => {
      const near = way(x, y)
      // Patches of thicker fog. The cube on the pink below keeps it to the middle of the band:
      // where `near` is 0.5, only 0.125 is left.
      const thick = 0.5 + 1.1 * fog(x * 2.6, y * 2.6)
      return {
        lights: [[blue, near * thick * 0.8], [pink, near ** 3 * thick * 0.42]],
        dark: 0.55 * near * step(0.55, 0.85, dust(x * 2, y * 2)),
      }
    }),
    front: stars(orbit, 5, { many: 420, where: (x, y) => 0.18 + 0.82 * way(x, y) }),
  }
}

/** Northern lights. */
function teal(orbit) {
  const [wave, rays] = [cloudsFrom(4, 3), cloudsFrom(5, 4)]
  const curtain = (x, y, foot, seed) => {
    // The wavy lower edge. `seed` picks another line through the same noise, so each curtain hangs
    // differently.
    const low = foot + 0.24 * wave(x * 1.5, seed)
    const up = (low - y) / 0.75
    // Quick changes across and slow ones upward make upright rays.
    const ray = clamp(0.55 + 1.3 * rays(x * 9 + 1.5 * wave(x * 2, seed + 1), y * 0.5, seed))
    // Sharp below the edge and long above it: the light falls to about 0.37 within 0.04 of a width
    // downward, but takes some 0.23 upward.
    return up < 0 ? Math.exp(-((up / 0.05) ** 2)) * ray : Math.exp(-3.2 * up) * ray
  }
  // The violet is the cyan curtain again, moved down by 0.3.
  const [green, cyan, violet] = ['#2effb8', '#38d6ff', '#7f6bff'].map(rgb)
  return {
    pixels: clouds(orbit, (x, y) => ({
      lights: [
        [green, 0.6 * curtain(x, y, 1.3, 1)],
        [cyan, 0.34 * curtain(x, y, 0.95, 7)],
        [violet, 0.2 * curtain(x, y - 0.3, 0.95, 7)],
      ],
    })),
    front: stars(orbit, 8, { many: 200 }),
  }
}

/** A sea of soft clouds, above and below. */
function mint(orbit) {
  const [fog, warp] = [cloudsFrom(6), cloudsFrom(7, 3)]
  const [light, pale] = [rgb('#5fe3a4'), rgb('#c9ffe4')]
  return {
    pixels: clouds(orbit, (x, y) => {
      // Noise moves the place where the fog is read, which makes swirls; the 9 gives the two
      // directions different shifts.
      const swirl = fog(x * 1.8 + warp(x * 1.6, y * 1.6), y * 2.4 + warp(x * 1.6 + 9, y * 1.6))
      // Clouds grow toward the bottom and, weaker, toward the top. Both parts are 0 at y = 0.75,
      // so the sky is clear there.
      const shore = step(0.75, 1.7, y) + 0.7 * step(0.75, 0.15, y)
      const thick = step(-0.25, 0.55, swirl) * shore
      // The fourth power leaves the pale light to the thickest clouds: at 0.5 it is 0.0625.
      return { lights: [[light, 0.6 * thick], [pale, 0.55 * thick ** 4]], dark: 0.35 * (1 - thick) * shore }
    }),
    front: stars(orbit, 9, { many: 180 }),
  }
}

/** Pillars of dust before a warm glow. */
function amber(orbit) {
  const [fog, lumps, fine] = [cloudsFrom(8), cloudsFrom(9, 5), cloudsFrom(10, 4)]
  const [glow, sand] = [rgb('#ff9a3d'), rgb('#ff4f2a')]
  // For each the place of its middle, the height of its top, and about half its width.
  const pillars = [[0.27, 0.66, 0.1], [0.62, 0.98, 0.075], [0.9, 1.16, 0.07]]
  /** Above 0 inside the dust. */
  const dust = (x, y) => {
    // Bends all pillars together by shifting the place instead of each pillar.
    const bent = x + 0.17 * lumps(x * 2.2, y * 2.2) + 0.06 * (y - 1)
    const columns = pillars.map(([at, top, wide]) => {
      const down = y - top
      // Half the width less the distance from the axis; near the top the distance is to a single
      // point, which rounds the head. The first pillar's half width is 0.09 at its top and 0.145
      // half a width further down.
      return wide * (0.9 + 1.1 * Math.max(down, 0)) - Math.hypot(bent - at, Math.min(down - wide, 0))
    })
    // The largest value joins the pillars and the ground that rises from y = 1.48; fine noise then
    // roughens the edge.
    return Math.max(...columns, (y - 1.48) * 0.7) + 0.1 * fine(x * 5, y * 5)
  }
  return {
    pixels: clouds(orbit, (x, y) => {
      // Asked again a little up and to the left for the rim below: where the dust is much thinner
      // there, this is an edge that faces the light.
      const deep = dust(x, y)
      const inside = step(-0.03, 0.06, deep)
      // The light comes from above.
      const rim = clamp((deep - dust(x - 0.008, y - 0.02)) * 22) * Math.exp(-(((deep - 0.02) / 0.04) ** 2)) * step(1.5, 0.8, y)
      const behind = Math.exp(-(((x - 0.5) / 0.6) ** 2) - ((y - 0.95) / 0.62) ** 2) * (0.75 + 0.9 * fog(x * 2.4, y * 2.4))
      // Dust hides the glow fully but lets a quarter of the red through. The lit rim is spared
      // from darkening. Stars stop at -0.03, just where `inside` begins, so none shines through a
      // pillar.
      return { lights: [[sand, 0.48 * behind * (1 - 0.75 * inside)], [glow, 0.34 * behind * (1 - inside) + 0.42 * rim]], dark: 0.5 * inside * (1 - rim) }
    }),
    front: stars(orbit, 11, { many: 170, where: (x, y) => (dust(x, y) < -0.03 ? 1 : 0) }),
  }
}

/** A spiral galaxy, seen from above. */
function rose(orbit) {
  const fog = cloudsFrom(12)
  const [pink, warm] = [rgb('#ff4f7b'), rgb('#ffd9c2')]
  const arms = (x, y) => {
    // Stretching y before measuring makes the galaxy look flattened.
    const [a, b] = [x - 0.56, (y - 0.98) * 1.5]
    const [dx, dy] = [a * 0.87 + b * 0.5, b * 0.87 - a * 0.5]
    const far = Math.hypot(dx, dy)
    const turn = Math.atan2(dy, dx)
    // The logarithm winds the arms, and 0.05 keeps it finite at the centre. Doubling the angle
    // gives two arms; where `atan2` jumps by a full turn the cosine goes round twice, so there is
    // no seam.
    const arm = 0.5 + 0.5 * Math.cos(2 * (turn - 4.2 * Math.log(far + 0.05)) + 1.6 * fog(x * 4, y * 4))
    // The power narrows the arms, and the second factor fades them outward.
    return { far, arm: arm ** 1.8 * Math.exp(-((far / 0.46) ** 2)) }
  }
  return {
    pixels: clouds(orbit, (x, y) => {
      const { far, arm } = arms(x, y)
      return {
        lights: [
          [pink, 0.7 * arm * (0.8 + 0.7 * fog(x * 6, y * 6)) + 0.22 * Math.exp(-((far / 0.6) ** 2))],
          [warm, 0.62 * Math.exp(-((far / 0.085) ** 1.3)) + 0.14 * arm],
        ],
      }
    }),
    front: stars(orbit, 13, { many: 330, where: (x, y) => 0.3 + 0.7 * arms(x, y).arm }),
  }
}

/** The edge of a world at dawn, seen from high above. */
function indigo(orbit) {
  const fog = cloudsFrom(14)
  const [dawn, air] = [rgb('#8fb4ff'), rgb('#3a55ff')]
  return {
    pixels: clouds(orbit, (x, y) => {
      // Height over the edge of a huge circle, negative inside the world. The edge is highest at y
      // = 3.35 - 2.1 = 1.25, where x is 0.25.
      const up = Math.hypot(x - 0.25, y - 3.35) - 2.1
      const sun = Math.exp(-(((x - 0.72) / 0.4) ** 2))
      const haze = 0.5 + 0.9 * fog(x * 2, y * 2)
      // Inside the world the glow keeps its full strength, and the dark part covers it.
      const above = Math.max(up, 0)
      return {
        lights: [
          [air, (0.3 + 0.5 * sun) * Math.exp(-above / 0.2) + 0.16 * haze * step(1.2, 0.4, y)],
          [dawn, (0.35 + 0.6 * sun) * Math.exp(-above / 0.03)],
        ],
        dark: 0.93 * step(0.002, -0.012, up),
      }
    }),
    front: stars(orbit, 15, { many: 300, where: (x, y) => (Math.hypot(x - 0.25, y - 3.35) > 2.16 ? 1 : 0) }),
  }
}

/** What a dying star has thrown off: a ring with an empty eye. */
function violet(orbit) {
  const [fog, rays] = [cloudsFrom(16), cloudsFrom(17, 4)]
  const [outer, inner, eye] = ['#b044ff', '#ff7fc8', '#4a7dff'].map(rgb)
  return {
    pixels: clouds(orbit, (x, y) => {
      const [dx, dy] = [x - 0.47, (y - 0.95) * 0.86]
      // Noise added to the distance frays the ring.
      const far = Math.hypot(dx, dy) + 0.13 * fog(x * 2.2, y * 2.2)
      const turn = Math.atan2(dy, dx)
      // Reads the noise on a circle instead of by the angle, so the rays meet without a seam where
      // the angle jumps.
      const ray = clamp(0.6 + 0.9 * rays(Math.cos(turn) * 3.4, Math.sin(turn) * 3.4, far * 2) + 0.7 * fog(x * 2.4 + 3, y * 2.4), 0, 1.5)
      // 1 at the distance `at`, about 0.37 one `width` to either side.
      const shell = (at, width) => Math.exp(-(((far - at) / width) ** 2))
      return {
        lights: [
          [outer, 0.62 * shell(0.4, 0.11) * ray + 0.14 * shell(0.55, 0.3)],
          [inner, 0.42 * shell(0.29, 0.055) * ray],
          [eye, 0.26 * Math.exp(-((far / 0.2) ** 2))],
        ],
      }
    }),
    front: stars(orbit, 18, { many: 220 }),
  }
}

/** Threads of fire. */
function red(orbit) {
  const [threads, fog, warp] = [ridgesFrom(19, 5), cloudsFrom(20), cloudsFrom(21, 3)]
  const [flame, ember] = [rgb('#ff3b2e'), rgb('#ffb070')]
  return {
    pixels: clouds(orbit, (x, y) => {
      // Added to x and taken from y, it bends the threads out of line.
      const bend = 0.5 * warp(x * 1.4, y * 1.4)
      const thread = threads(x * 1.5 + bend, y * 1.1 - bend)
      // Whole regions without fire, so the threads don't fill the sky evenly.
      const there = step(-0.35, 0.35, fog(x * 1.3 + 5, y * 1.3))
      // The pale light starts at 0.7, well after the red at 0.42, and so lies as a hot core within
      // each thread.
      return { lights: [[flame, there * (0.16 + 0.75 * step(0.42, 0.95, thread))], [ember, 0.55 * there * step(0.7, 1, thread)]] }
    }),
    front: stars(orbit, 22, { many: 190 }),
  }
}

/** A comet with its two tails. */
function comet(orbit) {
  const [fog, threads] = [cloudsFrom(23), cloudsFrom(24, 4)]
  const [ice, white, gas] = ['#6fe0ff', '#e9fcff', '#2f7dff'].map(rgb)
  const [headX, headY] = [0.3, 1.16]
  const tail = (x, y, lean, spread) => {
    // y is turned over so that `lean` counts up from the right, in radians. The two tails lean by
    // 1.12 and 0.88, about 14 degrees apart.
    const [dx, dy] = [x - headX, headY - y]
    const [c, s] = [Math.cos(lean), Math.sin(lean)]
    // The place as seen from the tail: the way from the head, and the distance from the axis.
    const [along, aside] = [dx * c + dy * s, dy * c - dx * s]
    if (along < 0) return 0
    const wide = 0.02 + spread * along
    // Dividing by the width makes the threads fan out with the tail; `spread` also picks another
    // slice of noise.
    const thread = 0.75 + 0.9 * threads((aside / wide) * 2.2, along * 0.7, spread * 50)
    return Math.exp(-((aside / wide) ** 2)) * Math.exp(-along / 0.55) * thread
  }
  return {
    pixels: clouds(orbit, (x, y) => {
      const head = Math.hypot(x - headX, y - headY)
      return {
        lights: [
          [gas, 0.2 * step(-0.2, 0.5, fog(x * 2, y * 2)) + 0.6 * tail(x, y, 1.12, 0.1)],
          [ice, 0.85 * tail(x, y, 0.88, 0.2) + 0.5 * Math.exp(-head / 0.07)],
          [white, Math.exp(-((head / 0.022) ** 2)) + 0.35 * tail(x, y, 0.88, 0.07)],
        ],
      }
    }),
    front: stars(orbit, 25, { many: 230 }),
  }
}

/** Figures of stars, joined by lines. */
function constellation(orbit) {
  const [fog, warp] = [cloudsFrom(26), cloudsFrom(27, 3)]
  const [lilac, pink] = [rgb('#a35cff'), rgb('#ff7ad0')]
  // In pixels of the full sky. A figure that ends on an earlier star closes a loop there; the last
  // one stays open.
  const figures = [
    [[120, 560], [236, 486], [352, 540], [470, 470], [610, 520], [596, 660], [448, 640], [352, 540]],
    [[700, 900], [620, 1010], [690, 1120], [800, 1090], [776, 968], [700, 900]],
    [[130, 1010], [210, 1120], [180, 1250], [300, 1320], [420, 1260], [540, 1330]],
  ]
  const lines = figures.map(line => `<polyline points="${line.join(' ')}" fill="none" stroke="#e6d2ff" stroke-opacity=".42" stroke-width="2"/>`)
  // `shine` is defined in the text from `stars`, so these have to stay in the same drawing.
  const knots = figures.flat().map(
    ([x, y], i) => `<circle cx="${x}" cy="${y}" r="${20 + (i % 3) * 6}" fill="url(#shine)" opacity=".75"/><circle cx="${x}" cy="${y}" r="${3.4 + (i % 3)}" fill="#fff"/>`)
  return {
    pixels: clouds(orbit, (x, y) => {
      const swirl = fog(x * 1.7 + warp(x * 1.5, y * 1.5), y * 1.7)
      return { lights: [[lilac, 0.55 * step(-0.25, 0.6, swirl)], [pink, 0.4 * step(0.05, 0.75, fog(x * 1.5 + 6, y * 1.5 + 3))]] }
    }),
    front: stars(orbit, 28, { many: 200 }) + lines.join('') + knots.join(''),
  }
}

/** A golden sun below, whose rays reach through the haze. */
function crown(orbit) {
  const [rays, fog] = [cloudsFrom(29, 4), cloudsFrom(30)]
  const [gold, light] = [rgb('#ff7416'), rgb('#ffcf8a')]
  return {
    pixels: clouds(orbit, (x, y) => {
      // The sun stands 0.12 below the lower edge, so `dy` is above 0 all over the picture.
      const [dx, dy] = [x - 0.5, DEEP + 0.12 - y]
      // With dx first the angle is 0 straight up, and its jump lies below the sun, out of sight.
      const [far, turn] = [Math.hypot(dx, dy), Math.atan2(dx, dy)]
      // Changes quickly with the angle and slowly with the distance, which draws rays.
      const ray = step(-0.28, 0.5, rays(turn * 5, 0.3 * far))
      const haze = 0.75 + 0.6 * fog(x * 2.2, y * 2.2)
      return { lights: [[gold, haze * (0.75 * ray * Math.exp(-far / 0.75) + 0.3 * Math.exp(-far / 0.5))], [light, 0.6 * Math.exp(-far / 0.2)]] }
    }),
    front: stars(orbit, 31, { many: 300 }),
  }
}

/** A forge: sparks over its heat. */
function builder(orbit) {
  const [smoke, warp] = [cloudsFrom(32), cloudsFrom(33, 3)]
  const [heat, flame] = [rgb('#ff6a1a'), rgb('#ffc36b')]
  const random = randomFrom(34)
  const sparks = Array.from({ length: 150 }, () => {
    // The power crowds the sparks near the bottom: a draw of 0.5 rises only to about 0.33.
    const rise = random() ** 1.6
    // They spread as they rise, over half the width at the bottom and up to 1.4 widths at the top,
    // so some lie outside the picture.
    const [x, y] = [SKY.width * (0.5 + (random() - 0.5) * (0.5 + 0.9 * rise)), SKY.height * (1 - 0.85 * rise)]
    // Higher sparks are shorter, and they lean away from the middle.
    const [long, lean] = [14 + 46 * random() * (1 - rise), (x / SKY.width - 0.5) * 0.9 + (random() - 0.5) * 0.5]
    const end = [x + long * Math.sin(lean), y - long * Math.cos(lean)].map(part => part.toFixed(1))
    return `<path d="M${x.toFixed(1)} ${y.toFixed(1)}L${end.join(' ')}" stroke="${random() > 0.5 ? '#ffd27a' : '#ff8f3a'}" stroke-width="${(1.4 + 2.2 * random()).toFixed(1)}" stroke-linecap="round" opacity="${(0.35 + 0.6 * (1 - rise)).toFixed(2)}"/>`
  })
  return {
    pixels: clouds(orbit, (x, y) => {
      const bend = warp(x * 1.6, y * 1.2)
      const plume = step(-0.4, 0.55, smoke(x * 2.2 + bend, y * 1.5 + 0.6 * bend))
      const low = Math.exp(-(DEEP - y) / 0.5)
      // `low` is 1 at the bottom and about 0.37 half a width above it. Heat fades with it, and
      // dust takes over higher up where there is no smoke.
      return { lights: [[heat, 0.8 * low * (0.3 + plume) + 0.1 * plume], [flame, 0.5 * low ** 1.7 * plume]], dark: 0.45 * (1 - plume) * (1 - low) }
    }),
    front: stars(orbit, 35, { many: 110 }) + sparks.join(''),
  }
}

/** For each orbit the clouds as `pixels`, and what stands in `front` of them. */
export const skies = { velmo, teal, mint, amber, rose, indigo, violet, red, comet, constellation, crown, builder }
