/*
 * Shows a decorated tree with three groups of blinking lights and two layers of snow. The flakes
 * are drawn once from fixed seeds when the module loads, then thinned by scale at render and
 * handed to `Drift`, which moves them. A random number from 0 up to 1 sets where in its range a
 * flake's size, speed and swing lie.
 */
import { Drift } from './Drift'
import styles from './NewYearScene.module.css'
import { createParticles, type Particle, thinned } from './particles'
import { useSceneLoop } from './scene-loop'

const FAR = createParticles(20261103, 34)
const NEAR = createParticles(20261113, 10)
const TWINKLE = { '0%': { opacity: 1 }, '50%': { opacity: 0.2 }, '100%': { opacity: 1 } }

/**
 * The periods are 2400, 3300 and 4200 ms, so the groups slip in and out of step instead of
 * blinking together.
 */
function Lights({ group }: { group: 0 | 1 | 2 }) {
  const twinkle = useSceneLoop(TWINKLE, 2400 + 900 * group, 'ease-in-out')
  return <div className={`${styles.lights} ${styles[`lights${group}`]}`} style={twinkle} />
}

/**
 * Near flakes are larger, faster and swing wider: they take 9 to 14 seconds for the way down, far
 * ones 16 to 26.
 */
function Flake({ flake, near }: { flake: Particle; near: boolean }) {
  const size = `calc(${near ? 2.6 + 1.8 * flake.size : 1.2 + 1.4 * flake.size} * var(--z))`
  return (
    <Drift
      particle={flake}
      durationMs={near ? 9_000 + 5_000 * flake.speed : 16_000 + 10_000 * flake.speed}
      from={`calc(${near ? -30 : -20} * var(--s))`}
      to="var(--fall)"
      sway={`calc(${near ? 7 + 14 * flake.sway : 4 + 8 * flake.sway} * var(--z))`}
      className={styles.flake}
      style={{ width: size, height: size, opacity: near ? 0.85 : 0.7 + 0.3 * flake.size }}
    />
  )
}

/** A lit tree in falling snow. */
export function NewYearScene({ scale }: { scale: number }) {
  // Far flakes come before near ones, so that near ones paint over them. Below a scale of 0.5
  // there are 17 and 5 instead of 34 and 10.
  return (
    <div className={styles.scene}>
      <div className={styles.tree} />
      <div className={`${styles.strip} ${styles.mirrored}`} />
      <div className={styles.strip} />
      <div className={styles.dim} />
      <div className={styles.bulbs}>
        <Lights group={0} />
        <Lights group={1} />
        <Lights group={2} />
      </div>
      {thinned(FAR, scale).map((flake, i) => (
        <Flake key={i} flake={flake} near={false} />
      ))}
      {thinned(NEAR, scale).map((flake, i) => (
        <Flake key={i} flake={flake} near />
      ))}
    </div>
  )
}
