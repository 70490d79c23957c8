/** Numbers from 0 to 1, the same for the same seed. */
export const randomFrom = seed => () => (seed = (seed * 16807) % 2147483647) / 2147483647

/**
 * Runs from 0 to 1 and is level at both ends in slope and curvature, so neighbouring cells of the
 * noise meet without a crease. Half way gives 0.125 * 4 = 0.5.
 */
const fade = t => t * t * t * (t * (t * 6 - 15) + 10)

/** Smooth noise in space, about -1 to 1. */
export function noiseFrom(seed) {
  // The added 1 keeps seed 0 from starting the generator at 0, a state it would never leave.
  const random = randomFrom(seed * 7919 + 1)
  const order = Array.from({ length: 256 }, (_, i) => i)
  // A shuffle, so `order` still holds each number from 0 to 255 once. The slopes draw from the
  // same generator afterwards: one more or one less draw here changes them all.
  for (let i = 255; i > 0; i--) {
    const j = Math.floor(random() * (i + 1))
    ;[order[i], order[j]] = [order[j], order[i]]
  }
  const slopes = order.map(() => {
    // An even height and an even turn spread the directions evenly over the sphere.
    const [z, turn] = [2 * random() - 1, 2 * Math.PI * random()]
    const flat = Math.sqrt(1 - z * z)
    return [flat * Math.cos(turn), flat * Math.sin(turn), z]
  })
  const corner = (x, y, z, dx, dy, dz) => {
    // The mask also brings negative cells into range, as -1 & 255 is 255; the pattern repeats
    // after 256 cells.
    const [a, b, c] = slopes[order[(order[(order[x & 255] + y) & 255] + z) & 255]]
    return a * dx + b * dy + c * dz
  }
  return (x, y, z) => {
    const [i, j, k] = [Math.floor(x), Math.floor(y), Math.floor(z)]
    const [dx, dy, dz] = [x - i, y - j, z - k]
    const [u, v, w] = [fade(dx), fade(dy), fade(dz)]
    const row = (b, c) => {
      const left = corner(i, j + b, k + c, dx, dy - b, dz - c)
      return left + u * (corner(i + 1, j + b, k + c, dx - 1, dy - b, dz - c) - left)
    }
    const level = c => row(0, c) + v * (row(1, c) - row(0, c))
    const near = level(0)
    return 1.6 * (near + w * (level(1) - near))
  }
}

/** Noise with ever finer noise on top. */
export const cloudsFrom = (seed, octaves = 5) => {
  const noise = noiseFrom(seed)
  return (x, y, z = 0) => {
    let [sum, part, scale] = [0, 0.5, 1]
    for (let i = 0; i < octaves; i++) {
      // The offset reads each octave from another slice of the same noise.
      sum += part * noise(x * scale, y * scale, z * scale + 17 * i)
      part /= 2
      scale *= 2.03
    }
    return sum
  }
}

/** Sharp ridges, 1 at their tops. */
export const ridgesFrom = (seed, octaves = 4) => {
  const noise = noiseFrom(seed)
  return (x, y, z = 0) => {
    let [sum, part, scale, whole] = [0, 1, 1, 0]
    for (let i = 0; i < octaves; i++) {
      // Highest where the noise crosses zero; the cube narrows that to a ridge.
      sum += part * (1 - Math.abs(noise(x * scale, y * scale, z * scale + 17 * i))) ** 3
      whole += part
      part *= 0.45
      scale *= 2.1
    }
    return sum / whole
  }
}

export const clamp = (value, low = 0, high = 1) => Math.min(Math.max(value, low), high)
export const step = (from, to, value) => {
  // `from` may be the larger one, which gives a falling step: step(0.3, 0, 0.15) is 0.5.
  const t = clamp((value - from) / (to - from))
  return t * t * (3 - 2 * t)
}
export const mix = (a, b, part) => a.map((value, i) => value + (b[i] - value) * part)
/** '#rrggbb' as three parts of 1. */
export const rgb = hex => [1, 3, 5].map(at => Number.parseInt(hex.slice(at, at + 2), 16) / 255)
/** The colour at `part` of the way through `colors`. */
export const along = (colors, part) => {
  const at = clamp(part) * (colors.length - 1)
  // At `part` 1 this stays on the last pair: with three colours `at` is 2 and `first` 1. It takes
  // two colours or more.
  const first = Math.min(Math.floor(at), colors.length - 2)
  return mix(colors[first], colors[first + 1], at - first)
}

export const dot = (a, b) => a[0] * b[0] + a[1] * b[1] + a[2] * b[2]
export const unit = v => {
  const length = Math.hypot(...v)
  return v.map(part => part / length)
}
