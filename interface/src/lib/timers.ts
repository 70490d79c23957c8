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

/** For what may hang: the answer, or nothing when it fails or takes longer. It never fails. */
export function boundedWait<T>(answer: PromiseLike<T>, ms = 5000): Promise<T | undefined> {
  return new Promise(done => {
    const stop = later(ms, () => done(undefined))
    const end = (value?: T) => {
      stop()
      done(value)
    }
    answer.then(end, () => end())
  })
}

/** Hands the answer over, unless it comes after the returned function was called: effects return it. */
export function whenAnswered<T>(
  answer: PromiseLike<T>,
  take: (value: T) => unknown,
  fail: (error: unknown) => unknown = () => {},
): () => void {
  let wanted = true
  answer.then(
    value => wanted && take(value),
    error => wanted && fail(error),
  )
  return () => {
    wanted = false
  }
}

/** What a rule that waits is given instead of the page's time, so that its tests run at once. */
export type Clock = { now(): number; later: typeof later; random(): number }

export const pageClock: Clock = { now: () => Date.now(), later, random: () => Math.random() }

/** How long ago that was. What lies ahead of now was noted before the clock was set back: it is long past. */
export const passedSince = (time: number, now = Date.now()) =>
  time > now ? Number.POSITIVE_INFINITY : now - time

/** Timers by name, one each: setting one that runs already changes nothing. */
export function createAlarms(startLater = later) {
  const stops = new Map<string, () => void>()
  function stop(name: string) {
    stops.get(name)?.()
    stops.delete(name)
  }
  return {
    set(name: string, ms: number, run: () => void) {
      if (stops.has(name)) return
      const ring = () => {
        stops.delete(name)
        run()
      }
      stops.set(name, startLater(ms, ring))
    },
    stop,
    stopAll: () => [...stops.keys()].forEach(stop),
  }
}
