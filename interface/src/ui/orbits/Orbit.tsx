/*
 * Draws an orbit: a ring with a planet, and for some looks also moons, a dotted tail, stars or a
 * halo. The numbers for an orbit at a given size are worked out once, kept in a map for the page
 * and handed to `Layers` as ready styles. Planet, moons and tail are backgrounds of one element,
 * so a single turn moves them together. Stars are elements of their own, each with its own loop.
 */
import type { CSSProperties, ReactNode } from 'react'
import { findOrbit, type OrbitDecoration, type RewardOrbit } from '@/lib/orbits/orbits'
import { pct, useCssLoop } from '@/theme/css-loop'
import { useReduceMotion } from '@/theme/motion'
import type { RingProps } from './AvatarDecor'
import { drawDots, MOONS, placeOf, SPARKLES, sparkles, tails } from './dots'
import css from './Orbit.module.css'

type Props = {
  orbit: OrbitDecoration | RewardOrbit
  /** Across the ring. */
  size: number
  planet: number
}

/** A ring on which a planet circles, around whatever stands in it. */
export const Orbit = ({ children, ...ring }: Props & { children: ReactNode }) => (
  <span className={css.orbit} style={{ width: ring.size, height: ring.size }}>
    <Layers {...ring} />
    {children}
  </span>
)

/** The ring alone, about the middle of its place. */
export function OrbitRing({ id, ...sizes }: RingProps) {
  return <Layers orbit={findOrbit(id)!} {...sizes} />
}

function Layers({ orbit, size, planet }: Props) {
  // `sparkling` is falsy for a plain orbit and for a look that has no sparkles, and then its layer
  // is left out.
  const { view, turning, sparkling } = drawn(orbit, size, planet)
  const look = 'look' in orbit ? orbit.look : 'plain'
  return (
    <span aria-hidden="true" className={css.view} data-look={look} style={view}>
      {(look === 'crown' || look === 'builder') && <i className={css.halo} />}
      {sparkling && <i className={css.sparkles} style={sparkling} />}
      {look === 'constellation' && STARS.map(star => <Star key={star.delay} {...star} size={size} />)}
      <i className={css.turning} style={turning} />
    </span>
  )
}

/** How much larger than the ring's dots a planet is. */
const GROWN = { plain: 1, comet: 1.35, builder: 1.35, constellation: 1.9, crown: 1.9 }

/**
 * Keyed by id, size and planet, all that the drawing depends on; an orbit whose colours changed
 * under the same id would keep its old styles.
 */
const known = new Map<string, ReturnType<typeof draw>>()

/** Rows share their styles, and with them the pictures that the page has unpacked. */
function drawn(...of: Parameters<typeof draw>) {
  const [{ id }, size, planet] = of
  const key = `${id} ${size} ${planet}`
  const before = known.get(key)
  if (before) return before
  const now = draw(...of)
  known.set(key, now)
  return now
}

function draw(orbit: OrbitDecoration | RewardOrbit, size: number, planet: number) {
  const look = 'look' in orbit ? orbit.look : null
  const width = planet * GROWN[look ?? 'plain']
  // What stands out beyond the ring: the planet, and the halo at its widest.
  const reach = Math.ceil(Math.max(width / 2 + 1, look ? 0.06 * size + 8 : 0))
  // A ring of 52 with a planet of 10 reaches out 6 when plain, so the side is 64. As a comet its
  // planet is 13.5 wide, but the halo asks for 0.06 × 52 + 8 = 11.12, rounded up to 12, and the
  // side is 76.
  const side = size + 2 * reach
  const radius = size / 2

  // Each entry gives the middle of a picture, and half its width is taken off below to get the
  // corner. The first background is painted on top, so the planet stays above moons and tail; keep
  // it first.
  const pictures = [{ image: `url("${orbit.planet.uri}")`, width, ...placeOf(0, radius, side) }]
  if (look === 'crown') {
    const moon = `url("${findOrbit('amber')!.planet.uri}")`
    for (const angle of MOONS)
      pictures.push({ image: moon, width: planet / 2, ...placeOf(angle, radius, side) })
  }
  if (look) {
    const { glow, dots } = tails[look]
    // The tail is as large as the whole square, so its middle is the square's middle.
    pictures.push({
      image: drawDots(dots(planet), glow, radius, side),
      width: side,
      x: side / 2,
      y: side / 2,
    })
  }
  const glow = look && sparkles[look]
  return {
    view: {
      width: side,
      height: side,
      margin: -side / 2,
      '--reach': `${reach}px`,
      '--ring': orbit.ring,
      '--dot': orbit.dot,
      '--turn': `${orbit.seconds}s`,
    } as CSSProperties,
    turning: {
      backgroundImage: pictures.map(({ image }) => image).join(),
      backgroundSize: pictures.map(({ width }) => `${width}px ${width}px`).join(),
      backgroundPosition: pictures.map(({ width, x, y }) => `${x - width / 2}px ${y - width / 2}px`).join(),
    },
    sparkling: glow && { backgroundImage: drawDots(SPARKLES, glow, radius + 3, side) },
  }
}

/** Places as parts of the ring's width. */
const STARS = [
  { x: 0.02, y: 0.2, width: 4, delay: 0 },
  { x: 0.95, y: 0.14, width: 3, delay: 500 },
  { x: 1.04, y: 0.62, width: 4, delay: 900 },
  { x: 0.8, y: 1, width: 3, delay: 300 },
  { x: 0.12, y: 0.92, width: 3.5, delay: 1200 },
  { x: 0.5, y: -0.06, width: 3, delay: 700 },
]
const TWINKLE_MS = 1800
const full = { opacity: 1, transform: 'none' }
const small = { opacity: 0.25, transform: 'scale(0.25)' }

/**
 * A star rests at full size for its delay, shrinks and grows back, all within one loop. With a
 * delay of 500 the loop lasts 2300 ms: full until about 22%, smallest at 1400 ms or about 61%,
 * full again at the end. Loops of different lengths keep the stars out of step.
 */
function Star({ x, y, width, delay, size }: (typeof STARS)[number] & { size: number }) {
  const still = useReduceMotion()
  const whole = delay + TWINKLE_MS
  const frames = {
    '0%': full,
    [pct(delay / whole)]: full,
    [pct((delay + TWINKLE_MS / 2) / whole)]: small,
    '100%': full,
  }
  // No frames are given when motion is reduced, and the star stands still.
  const twinkling = useCssLoop(still ? null : frames, whole, 'ease-in-out')
  // Counts from the ring's edge, which lies `--reach` inside the square, and centres the star. A
  // part below 0 or above 1 falls outside the ring.
  const place = (part: number) => `calc(var(--reach) + ${part * size - width / 2}px)`
  return (
    <i className={css.star} style={{ left: place(x), top: place(y), width, height: width, ...twinkling }} />
  )
}
