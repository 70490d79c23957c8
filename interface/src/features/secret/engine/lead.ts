import { pause } from '@/lib/timers'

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
  /** Another tab has asked: it comes first, once. */
  let letPass = false
  const waiting: Waiting[] = []

  function failWaiting() {
    for (const { fail } of waiting.splice(0)) fail(new SecretUnavailable())
  }

  async function hold() {
    const asked = new Promise<void>(done => {
      letGo = done
    })
    if (over.signal.aborted) return
    if (letPass) {
      letPass = false
      // What was asked of this tab is done first: a sentence that waits for it lies nowhere else.
      if (!waiting.length) return
      letGo()
    }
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
      state = 'queued'
      letPass = false
      await finish()
    }
  }

  async function queue() {
    while (!over.signal.aborted) {
      await navigator.locks.request(name, { signal: over.signal }, hold).catch(() => {
        if (!over.signal.aborted) return pause(AGAIN_MS)
      })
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
      letPass = false
      if (state === 'queued') others.postMessage({ kind: 'let go' } satisfies Said)
      return new Promise((done, fail) => waiting.push({ done, fail }))
    },
    /** To the other tabs. */
    tell(news: unknown) {
      if (!over.signal.aborted) others.postMessage({ kind: 'news', news } satisfies Said)
    },
    end() {
      over.abort()
      letGo()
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
