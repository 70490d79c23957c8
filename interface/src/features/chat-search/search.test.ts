/*
 * Drives `createSearch` with fake timers and a hand-operated `ask`, so that each test decides when
 * and in which order answers arrive. Every request lands in `asked` and every message brought into
 * view in `shown`; both are renewed before each test.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { type MessagePosition, SEARCH_IN_CHAT_PAGE } from '@/lib/messenger/areas/messages'
import { wholeTimes } from '@/lib/messenger/message-order'
import { type ChatSearch, createSearch } from './search'

type Request = {
  query: string
  before?: string
  answer: (page: MessagePosition[]) => Promise<void>
  fail: () => Promise<void>
}

let asked: Request[]
let shown: string[]
let search: ChatSearch

beforeEach(() => {
  vi.useFakeTimers()
  asked = []
  shown = []
  const ask = (query: string, before?: string) =>
    new Promise<MessagePosition[]>((done, refuse) => {
      // Settles the promise, then lets the waiting continuations run, so that the search has taken
      // in the answer once the test's `await` returns.
      const settle = (run: () => void) => async () => {
        run()
        await vi.advanceTimersByTimeAsync(0)
      }
      asked.push({
        query,
        before,
        answer: page => settle(() => done(page))(),
        fail: settle(() => refuse(new Error('offline'))),
      })
    })
  search = createSearch(ask, id => shown.push(id))
})
afterEach(() => void vi.useRealTimers())

/**
 * The upper end is left out: `hits(0, 2)` gives m0 and m1.
 */
const hits = (from: number, to: number) =>
  Array.from({ length: to - from }, (_, n) => ({ id: `m${from + n}`, createdAt: `t${from + n}` }))

/**
 * The words come 300 ms apart, less than the 350 ms that the search waits, so each replaces the
 * one before. The last 100 ms bring the final word to 400 ms, and only that one is asked for.
 */
function type(...words: string[]) {
  for (const word of words) {
    search.setInput(word)
    vi.advanceTimersByTime(300)
  }
  vi.advanceTimersByTime(100)
}

it('asks once the words have settled, and only the latest answer counts', async () => {
  type('hel', ' hello ')
  type('help')
  type('   ', 'helps')
  // `hel` and the blank input never settle, and ` hello ` is trimmed.
  expect(asked.map(({ query }) => query)).toEqual(['hello', 'help', 'helps'])
  await asked[2]!.answer(hits(0, 2))
  await asked[0]!.answer(hits(5, 9))
  await asked[1]!.fail()
  // The late answer to `hello` and the late failure of `help` change nothing, as a newer query has
  // begun. Two hits are less than a page, hence `done`.
  expect(search.state.get()).toMatchObject({ hits: hits(0, 2), index: 0, failed: false, done: true })
  expect(shown).toEqual(['m0'])
  type('')
  expect(search.state.get()).toMatchObject({ hits: [], index: -1, busy: false })
  expect(asked).toHaveLength(3)
})

it('reaches every match where many are of one moment, and goes the same way back', async () => {
  // Three moments with 40 matches each: t9, t8 and t7.
  const found = Array.from({ length: 120 }, (_, n) => ({
    id: `m${n}`,
    createdAt: `t${9 - Math.floor(n / 40)}`,
  }))
  // `before` excludes its own moment, so a page cut inside one would lose the rest of it;
  // `wholeTimes` is there for that. The default `t99` sorts after `t9` as text, so the first page
  // starts at the top.
  const page = (before = 't99') =>
    wholeTimes(
      found.filter(({ createdAt }) => createdAt < before),
      0,
      SEARCH_IN_CHAT_PAGE,
    )
  search = createSearch(
    async (_, before) => page(before),
    id => shown.push(id),
  )
  type('word')
  await vi.advanceTimersByTimeAsync(0)
  // More steps than the 119 that are needed; the surplus must do nothing at the last match.
  for (let step = 0; step < 130; step++) {
    search.older()
    await vi.advanceTimersByTimeAsync(0)
  }
  expect(search.state.get()).toMatchObject({ index: 119, done: true })
  for (let step = 0; step < 130; step++) search.newer()
  const all = found.map(({ id }) => id)
  // The turning point is shown once, so the way back starts with the second to last.
  expect(shown).toEqual([...all, ...all.toReversed().slice(1)])
})

it('tells of a failed page until the next step, and asks again when it can', async () => {
  type('word')
  await asked[0]!.fail()
  expect(search.state.get().failed).toBe(true)
  search.again()
  expect(search.state.get().failed).toBe(false)
  await asked[1]!.answer(hits(0, 50))
  // 49 steps reach index 49, and the fiftieth asks for the next page.
  for (let step = 0; step < 50; step++) search.older()
  await asked[2]!.fail()
  expect(search.state.get()).toMatchObject({ failed: true, index: 49 })
  // Stepping to a known match clears the failure, so `again` has nothing to repeat and no fourth
  // request is made.
  search.newer()
  search.again()
  expect(search.state.get()).toMatchObject({ failed: false, index: 48 })
  expect(asked).toHaveLength(3)
  // The first step returns to index 49 and the second asks for a page, whose answer comes after
  // `reset` and must be dropped.
  search.older()
  search.older()
  search.reset()
  await asked[3]!.answer(hits(50, 60))
  expect(search.state.get()).toMatchObject({ hits: [], input: '' })
})
