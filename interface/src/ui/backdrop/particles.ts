/** Random numbers from 0 up to 1 that are the same at every start. */
export function createDraw(seed: number): () => number {
  let state = seed
  return () => {
    state = (Math.imul(1664525, state) + 1013904223) >>> 0
    return state / 2 ** 32
  }
}

/** `x` in percent of the scene's width; the rest from 0 up to 1. */
export type Particle = { x: number; phase: number; size: number; speed: number; sway: number }

export function createParticles(seed: number, count: number): Particle[] {
  const draw = createDraw(seed)
  return Array.from({ length: count }, () => ({
    x: 100 * draw(),
    phase: draw(),
    size: draw(),
    speed: draw(),
    sway: draw(),
  }))
}

/** Small previews make do with half of them. */
export const thinned = (particles: readonly Particle[], scale: number) =>
  scale < 0.5 ? particles.filter((_, i) => i % 2 === 0) : particles
