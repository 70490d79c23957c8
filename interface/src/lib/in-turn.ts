const lines = new Map<string, Promise<unknown>>()

/** Work of one name runs one after the other, in all tabs where the browser can see to it. */
export function inTurn<T>(name: string, work: () => Promise<T>): Promise<T> {
  const locks = globalThis.navigator?.locks
  if (locks) return locks.request(name, work) as Promise<T>
  const turn = (lines.get(name) ?? Promise.resolve()).then(work, work)
  lines.set(name, turn)
  return turn
}
