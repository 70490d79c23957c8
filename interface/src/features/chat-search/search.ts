import { type MessagePosition, SEARCH_IN_CHAT_PAGE } from '@/lib/messenger/areas/messages'
import { createStore, type Readable } from '@/lib/store'
import { later } from '@/lib/timers'

const SETTLE_MS = 350

type Now = {
  input: string
  /** What is searched for, once the input has settled. */
  query: string
  /** Newest first. */
  hits: readonly MessagePosition[]
  /** Of the hit that is shown; -1 without any. */
  index: number
  /** All hits are known. */
  done: boolean
  busy: boolean
  failed: boolean
}

export type ChatSearch = {
  state: Readable<Now>
  setInput(input: string): void
  older(): void
  newer(): void
  /** After a failure, once the network is back. */
  again(): void
  reset(): void
}

const nothing: Now = { input: '', query: '', hits: [], index: -1, done: true, busy: false, failed: false }

export const canGoOlder = ({ busy, hits, index, done }: Now) =>
  !busy && hits.length > 0 && (index + 1 < hits.length || !done)

export const canGoNewer = ({ index }: Now) => index > 0

/** Finds words in one chat and goes from match to match. `ask` answers a page, `show` shows a message. */
export function createSearch(
  ask: (query: string, before?: string) => Promise<MessagePosition[]>,
  show: (id: string) => void,
): ChatSearch {
  const state = createStore(nothing)
  const change = (part: Partial<Now>) => state.set({ ...state.get(), ...part })
  /** Answers to earlier queries don't count. */
  let turn = 0
  let stopWaiting = () => {}

  function go(index: number) {
    // A failed page says nothing about the matches that are known.
    change({ index, failed: false })
    show(state.get().hits[index]!.id)
  }

  async function load() {
    const mine = turn
    const { query, hits } = state.get()
    change({ busy: true, failed: false })
    try {
      const page = await ask(query, hits.at(-1)?.createdAt)
      if (mine !== turn) return
      change({ busy: false, done: page.length < SEARCH_IN_CHAT_PAGE, hits: [...hits, ...page] })
      if (page.length) go(hits.length)
    } catch {
      if (mine === turn) change({ busy: false, failed: true })
    }
  }

  function find(query: string) {
    if (query === state.get().query) return
    turn += 1
    change({ ...nothing, input: state.get().input, query, done: !query })
    if (query) void load()
  }

  return {
    state,
    setInput(input) {
      change({ input })
      stopWaiting()
      stopWaiting = later(SETTLE_MS, () => find(input.trim()))
    },
    older() {
      const now = state.get()
      if (!canGoOlder(now)) return
      if (now.index + 1 < now.hits.length) go(now.index + 1)
      else void load()
    },
    newer() {
      if (canGoNewer(state.get())) go(state.get().index - 1)
    },
    again() {
      if (state.get().failed) void load()
    },
    reset() {
      turn += 1
      stopWaiting()
      state.set(nothing)
    },
  }
}
