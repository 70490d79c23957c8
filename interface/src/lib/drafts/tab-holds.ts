import { waitForLock } from '@/lib/in-turn'

const locks = globalThis.navigator?.locks
const lockOf = (key: string) => `velmo-unsent-${key}`
const PATIENCE_MS = 1000

/** Other tabs leave alone what this one still works on; a closed page lets go of it. The answer ends it. */
export function hold(key: string): () => void {
  let end = () => {}
  const ended = new Promise<void>(done => {
    end = done
  })
  void locks?.request(lockOf(key), () => ended)
  return end
}

/** Null while another tab holds it. The page before this one may take a moment to let go. */
export const holdIfFree = (key: string) =>
  new Promise<(() => void) | null>(done => {
    if (!locks) return done(() => {})
    const keep = () => new Promise<void>(end => done(end))
    waitForLock(lockOf(key), PATIENCE_MS, keep, () => done(null))
  })

/** Tells which keys some tab holds. */
export async function heldKeys(): Promise<(key: string) => boolean> {
  const held = new Set((await locks?.query())?.held?.map(({ name }) => name))
  return key => held.has(lockOf(key))
}
