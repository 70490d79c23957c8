import { onAccountLeft } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import { createStore, type Readable, useStore } from '@/lib/store'
import { useMessenger } from '@/providers/messenger/context'
import { useAttempt, type Words } from './useAttempt'

export type ServerChoice<T> = {
  /** Chosen, and not yet answered. */
  wish: Readable<{ value: T } | null>
  /** Fails with the server's refusal, unless something else was chosen meanwhile. */
  choose(api: MessengerApi, value: T): Promise<void>
}

/**
 * A choice that the server keeps. Requests go out one at a time, or the first of two quick choices could end up as the
 * last; `accept` gets what is stored there now.
 */
export function createServerChoice<T>(
  save: (api: MessengerApi, value: T) => Promise<T>,
  accept: (value: T, api: MessengerApi) => void,
): ServerChoice<T> {
  const wish = createStore<{ value: T } | null>(null)
  let running: symbol | null = null
  function end() {
    running = null
    wish.set(null)
  }
  onAccountLeft(end)

  async function choose(api: MessengerApi, value: T) {
    wish.set({ value })
    if (running) return
    const run = Symbol('choice')
    running = run
    while (running === run) {
      const sent = wish.get()!
      const isLast = () => running === run && wish.get() === sent
      try {
        const stored = await save(api, sent.value)
        if (running === run) accept(stored, api)
      } catch (error) {
        if (isLast()) {
          end()
          throw error
        }
      }
      if (isLast()) end()
    }
  }
  return { wish, choose }
}

/** For a row: what was wished for and has no answer yet, and how to choose. A refusal is told in these words. */
export function useServerChoice<T>({ wish, choose }: ServerChoice<T>, words: Words) {
  const api = useMessenger()
  const { attempt } = useAttempt()
  return {
    wished: useStore(wish)?.value,
    choose: (value: T) => void attempt(() => choose(api, value), words),
  }
}
