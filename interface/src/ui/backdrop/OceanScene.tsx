/*
 * Sends up to 60 blinking sparks from below the scene to above its top, each taking 30 to 55
 * seconds, with size, speed and swing drawn from a fixed seed.
 */
import { Drift } from './Drift'
import { createParticles, thinned } from './particles'

const SPARKS = createParticles(20261105, 60)

/** Glowing sparks that rise through dark water. */
export function OceanScene({ scale }: { scale: number }) {
  // `sway` picks the colour as well as the swing, so the blue sparks swing at most 9 units and the
  // turquoise ones up to 16.
  return thinned(SPARKS, scale).map((spark, i) => {
    const size = `calc(${1.6 + 2.2 * spark.size} * var(--z))`
    return (
      <Drift
        key={i}
        particle={spark}
        motion="blink"
        durationMs={30_000 + 25_000 * spark.speed}
        from="var(--fall)"
        to="calc(-40 * var(--s))"
        sway={`calc(${6 + 10 * spark.sway} * var(--z))`}
        style={{
          width: size,
          height: size,
          margin: `calc(${size} / -2)`,
          borderRadius: '50%',
          background: spark.sway > 0.3 ? '#5CFFF0' : '#7FB8FF',
        }}
      />
    )
  })
}
