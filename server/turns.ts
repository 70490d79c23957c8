import { setTimeout as pause } from 'node:timers/promises'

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

/** Runs at most so many at once for all keys together. Of those who wait, one of each key comes after the other. */
export function inRotation(most: number) {
  const waiting = new Map<string, (() => void)[]>()
  let busy = 0

  function leave() {
    const [next] = waiting
    if (!next) return void busy--
    const [key, line] = next
    waiting.delete(key)
    const first = line.shift()!
    if (line.length) waiting.set(key, line)
    first()
  }

  return async <T>(key: string, work: () => Promise<T>): Promise<T> => {
    if (busy < most) busy++
    else
      await new Promise<void>(resolve => {
        const line = waiting.get(key) ?? []
        line.push(resolve)
        waiting.set(key, line)
      })
    try {
      return await work()
    } finally {
      leave()
    }
  }
}

/** For each key the moment at which all that it has taken is given back. */
function shares() {
  const full = new Map<string, number>()
  return {
    after: (key: string, now: number, more: number) => Math.max(full.get(key) ?? 0, now) + more,
    take(key: string, now: number, at: number) {
      full.set(key, at)
      setTimeout(() => full.get(key) === at && full.delete(key), at - now).unref()
    },
  }
}

/** Lets `amount` pass at once, and afterwards as many within each `ms`: whoever is quicker waits, in order. */
export function paced() {
  const taken = shares()

  return async (key: string, { amount, ms }: { amount: number; ms: number }) => {
    const now = performance.now()
    const at = taken.after(key, now, ms / amount)
    taken.take(key, now, at)
    if (at - now > ms) await pause(at - now - ms)
  }
}

/** The same for what nobody waits for: whoever is quicker is told no. */
export function rationed(amount: number, ms: number) {
  const taken = shares()

  return (key: string): boolean => {
    const now = performance.now()
    const at = taken.after(key, now, ms / amount)
    if (at - now > ms) return false
    taken.take(key, now, at)
    return true
  }
}
