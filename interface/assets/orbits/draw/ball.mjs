import { clamp, dot, mix, step, unit } from './noise.mjs'

/** Drawn larger than it is shown, for smooth edges. */
export const BALL_SIDE = 512

const SUN = unit([-0.55, 0.6, 0.62])

/**
 * A planet in the light of a sun at the upper left, as bytes of RGBA. Lengths are parts of half the picture, y goes up.
 * - `surface(point)`: the colour at a point of the unit ball; with `glow`, what shines by itself, and `height` for relief
 * - `ring`: `normal`, `inner`, `outer` and `color(part)` from its inner to its outer edge, with opacity
 * - `air`: the colour of its atmosphere; `halo`: how far that reaches
 * - `night`: how bright the side away from the sun is
 */
export function ball({ radius = 0.9, center = [0, 0], surface, ring, air, halo = 0, night = 0.22, sun = SUN, gloss = 0, relief = 0 }) {
  const data = new Uint8ClampedArray(4 * BALL_SIDE * BALL_SIDE)
  const normal = ring && unit(ring.normal)
  const light = unit(sun)

  const ringAt = (x, y) => {
    if (!ring) return null
    const z = -(normal[0] * x + normal[1] * y) / normal[2]
    const far = Math.hypot(x, y, z)
    if (far < ring.inner || far > ring.outer) return null
    const edge = 0.012
    const [r, g, b, opacity] = ring.color((far - ring.inner) / (ring.outer - ring.inner))
    // Where the planet keeps the sun off it.
    const toward = dot([x, y, z], light)
    const aside = Math.hypot(...[x, y, z].map((part, i) => part - toward * light[i]))
    const shadow = toward < 0 ? step(radius * 0.96, radius * 1.04, aside) : 1
    const shade = 0.3 + 0.7 * shadow
    const soft = step(ring.inner, ring.inner + edge, far) * (1 - step(ring.outer - edge, ring.outer, far))
    return { z, color: [r * shade, g * shade, b * shade], opacity: opacity * soft }
  }

  const sphereAt = (x, y) => {
    const flat = Math.hypot(x, y) / radius
    if (flat >= 1) return null
    const point = [x / radius, y / radius, Math.sqrt(1 - flat * flat)]
    const here = surface(point)
    let face = here.face ?? point
    if (relief) {
      const slope = [0, 1, 2].map(i => {
        const beside = [...point]
        beside[i] += 0.012
        return (surface(unit(beside)).height - here.height) / 0.012
      })
      face = unit(point.map((part, i) => part - relief * slope[i]))
    }
    const lit = clamp((dot(face, light) + 0.18) / 1.18)
    let bright = night + (1.12 - night) * lit ** 0.85
    if (ring) {
      // The ring's own shadow on the planet.
      const way = -dot(normal, point) / dot(normal, light)
      const far = Math.hypot(...point.map((part, i) => (part + way * light[i]) * radius))
      if (way > 0 && far > ring.inner && far < ring.outer) bright *= 0.68
    }
    // Shadows have more colour than what lies in the sun.
    let color = here.color.map(part => bright * part ** (1 + 0.5 * clamp(1 - bright)))
    const rim = (1 - point[2]) ** 2.6
    if (air) color = mix(color, air, 0.75 * rim * (0.25 + 0.75 * lit))
    if (gloss) {
      const half = unit([light[0], light[1], light[2] + 1])
      const shine = gloss * clamp(dot(face, half)) ** 42
      color = color.map(part => part + shine)
    }
    if (here.glow) color = color.map((part, i) => part + here.glow[i])
    return { z: point[2] * radius, color, opacity: 1 }
  }

  for (let row = 0; row < BALL_SIDE; row++)
    for (let column = 0; column < BALL_SIDE; column++) {
      const x = (2 * (column + 0.5)) / BALL_SIDE - 1 - center[0]
      const y = 1 - (2 * (row + 0.5)) / BALL_SIDE - center[1]
      const [sphere, disc] = [sphereAt(x, y), ringAt(x, y)]
      const layers = [sphere, disc].filter(Boolean).sort((a, b) => a.z - b.z)
      const out = Math.hypot(x, y) - radius
      const sunward = 0.55 + 0.45 * dot(unit([x, y, 0.001]), light)
      if (halo && out > -0.01 && !sphere)
        layers.unshift({ color: air, opacity: 0.85 * sunward * clamp(1 - out / halo) ** 2.2 })
      let [color, opacity] = [[0, 0, 0], 0]
      for (const layer of layers) {
        const whole = layer.opacity + opacity * (1 - layer.opacity)
        if (whole) color = mix(color, layer.color, layer.opacity / whole)
        opacity = whole
      }
      data.set([...color.map(part => 255 * part), 255 * opacity], 4 * (row * BALL_SIDE + column))
    }
  return data
}
