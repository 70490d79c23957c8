import { later } from '@/lib/timers'

// A ratchet must not be used twice, so one tab runs the secret chats of a person. It holds a lock; the others queue for
// it, and a tab in which somebody opens a secret chat asks the present one to let go.

type Work = {
  /** What this tab does once it has the lock. */
  begin(): Promise<void>
  /** Resolves when nothing of it runs any more. */
  finish(): Promise<void>
  hear(news: unknown): void
}

type Said = { kind: 'let go' } | { kind: 'news'; news: unknown }
type Waiting = { done(): void; fail(error: Error): void }

const AGAIN_MS = 60_000

export function createLead(name: string, { begin, finish, hear }: Work) {
  const others = new BroadcastChannel(name)
  const over = new AbortController()
  let state: 'queued' | 'starting' | 'running' = 'queued'
  let letGo = () => {}
  let tryAgain = () => {}
  /** Another tab has asked: it comes first, once. */
  let letPass = false
  /** This one was used after that: it lets go all the same, and asks again. */
  let comesBack = false
  const waiting: Waiting[] = []

  const ask = () => {
    if (!over.signal.aborted) others.postMessage({ kind: 'let go' } satisfies Said)
  }

  function failWaiting() {
    for (const { fail } of waiting.splice(0)) fail(new SecretUnavailable())
  }

  async function hold() {
    const asked = new Promise<void>(done => {
      letGo = done
    })
    if (over.signal.aborted) return
    // What was asked of this tab is done first: a sentence that waits for it lies nowhere else.
    if (letPass && !waiting.length) {
      letPass = false
      return
    }
    if (letPass || comesBack) letGo()
    try {
      state = 'starting'
      await begin()
      state = 'running'
      for (const { done } of waiting.splice(0)) done()
      await asked
    } catch (error) {
      failWaiting()
      throw error
    } finally {
      const asksAgain = comesBack
      state = 'queued'
      letPass = false
      comesBack = false
      await finish()
      if (asksAgain) ask()
    }
  }

  async function queue() {
    while (!over.signal.aborted) {
      await navigator.locks.request(name, { signal: over.signal }, hold).catch(
        () =>
          new Promise<void>(done => {
            tryAgain = done
            if (over.signal.aborted) done()
            else later(AGAIN_MS, done)
          }),
      )
    }
  }

  others.onmessage = ({ data }: MessageEvent<Said>) => {
    if (data.kind === 'news') return hear(data.news)
    letPass = true
    letGo()
  }
  void queue()

  return {
    /** Resolves once this tab runs the chats. */
    take(): Promise<void> {
      if (state === 'running') return Promise.resolve()
      comesBack ||= letPass
      letPass = false
      if (state === 'queued') ask()
      tryAgain()
      return new Promise((done, fail) => waiting.push({ done, fail }))
    },
    /** To the other tabs. */
    tell(news: unknown) {
      if (!over.signal.aborted) others.postMessage({ kind: 'news', news } satisfies Said)
    },
    end() {
      over.abort()
      letGo()
      tryAgain()
      others.close()
      failWaiting()
    },
  }
}

export type Lead = ReturnType<typeof createLead>

/** The secret chats don't run, or this one isn't open for writing. */
export class SecretUnavailable extends Error {
  override name = 'SecretUnavailable'
  constructor() {
    super('secret_unavailable')
  }
}
