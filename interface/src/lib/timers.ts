/** Runs once after `ms`; the answer calls it off. */
export function later(ms: number, run: () => void): () => void {
  const id = setTimeout(run, ms)
  return () => clearTimeout(id)
}

/** Runs every `ms` until the answer is called. */
export function every(ms: number, run: () => void): () => void {
  const id = setInterval(run, ms)
  return () => clearInterval(id)
}

export const pause = (ms: number) => new Promise<void>(done => later(ms, done))
