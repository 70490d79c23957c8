/*
 * Lets two layers of petals tumble down through the scene. Both come from fixed seeds, so the
 * picture repeats at every start, and `Drift` carries out the movement.
 */
import { Drift } from './Drift'
import { createParticles, type Particle, thinned } from './particles'
import styles from './SakuraScene.module.css'

const BIG = createParticles(20261104, 18)
const SMALL = createParticles(20261114, 12)

/**
 * Big petals fall in 13 to 22 seconds and small, fainter ones in 20 to 30. `petal.size` also picks
 * the shade: petals up to 0.5 get the pale class.
 */
function Petal({ petal, big }: { petal: Particle; big: boolean }) {
  const size = `calc(${big ? 16 + 8 * petal.size : 9 + 4 * petal.size} * var(--z))`
  return (
    <Drift
      particle={petal}
      motion="tumble"
      durationMs={big ? 13_000 + 9_000 * petal.speed : 20_000 + 10_000 * petal.speed}
      from={`calc(${big ? -30 : -20} * var(--s))`}
      to="var(--fall)"
      sway={`calc(${big ? 12 + 24 * petal.sway : 6 + 10 * petal.sway} * var(--z))`}
      className={`${styles.petal} ${petal.size > 0.5 ? '' : styles.pale}`}
      style={{ width: size, height: size, opacity: big ? 1 : 0.55 }}
    />
  )
}

/** Falling cherry petals. */
export function SakuraScene({ scale }: { scale: number }) {
  // The small layer comes first, so that the big petals paint over it.
  return (
    <>
      {thinned(SMALL, scale).map((petal, i) => (
        <Petal key={i} petal={petal} big={false} />
      ))}
      {thinned(BIG, scale).map((petal, i) => (
        <Petal key={i} petal={petal} big />
      ))}
    </>
  )
}
