import { pause } from '@/lib/timers'

export type ScriptedRequest = {
  /** Who asks. */
  person: string
  operation: string
  args: readonly unknown[]
  /** Milliseconds since 1970. */
  at: number
}

/** What becomes of a request; times in milliseconds. */
export type Fate = {
  /** Until the server has it. */
  there?: number
  /** From then until the page has the answer. */
  back?: number
  /** The line breaks before the server hears of it, or after the server has done it. */
  lost?: 'there' | 'back'
}

const wait = (ms: number) => (ms ? pause(ms) : Promise.resolve())

/** The line between pages and the scripted server. Without a script everything arrives at once. */
export function createLink() {
  const requests: ScriptedRequest[] = []
  let thaw: (() => void) | null = null
  let thawed = Promise.resolve()

  const link = {
    /** All that was ever asked, in that order. */
    requests,
    fateOf: (_request: ScriptedRequest): Fate => ({}),
    /** After how many ms a change reaches somebody: no time loses it, two bring it twice. */
    arrivalsOf: (_person: string): number[] => [0],
    /** After how many ms a live channel has joined. Before, it hears nothing. */
    joinsAfter: () => 0,

    /** From now on nothing gets through, in neither direction, and nothing fails. */
    freeze() {
      if (thaw) return
      thawed = new Promise(done => {
        thaw = done
      })
    },
    thaw() {
      thaw?.()
      thaw = null
    },

    async ask(request: ScriptedRequest, answer: () => unknown): Promise<unknown> {
      requests.push(request)
      const { there = 0, back = 0, lost } = link.fateOf(request)
      await wait(there)
      await thawed
      if (lost === 'there') throw new TypeError('Failed to fetch')
      const [outcome] = await Promise.allSettled([answer()])
      await wait(back)
      await thawed
      if (lost === 'back') throw new TypeError('Failed to fetch')
      if (outcome!.status === 'rejected') throw outcome!.reason
      return outcome!.value
    },

    join(hear: () => void) {
      void wait(link.joinsAfter())
        .then(() => thawed)
        .then(hear)
    },

    tell(person: string, hear: () => void) {
      for (const ms of link.arrivalsOf(person))
        void wait(ms)
          .then(() => thawed)
          .then(hear)
    },
  }
  return link
}
