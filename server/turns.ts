const long = 100

/**
 * Runs at most so many at once for each key; the others wait in order. After long work its place rests as long as the
 * work took, so that whoever asks for much leaves half the time to others; unless it `rests` never.
 */
export function inTurn(most: number, rests = true) {
  const lines = new Map<string, { busy: number; waiting: (() => void)[] }>()

  return async <T>(key: string, work: () => Promise<T>): Promise<T> => {
    const line = lines.get(key) ?? { busy: 0, waiting: [] }
    lines.set(key, line)
    if (line.busy < most) line.busy++
    else await new Promise<void>(resolve => line.waiting.push(resolve))
    const start = performance.now()
    function leave() {
      const next = line.waiting.shift()
      if (next) next()
      else if (--line.busy === 0) lines.delete(key)
    }
    try {
      return await work()
    } finally {
      const took = performance.now() - start
      if (rests && took > long) setTimeout(leave, took).unref()
      else leave()
    }
  }
}
