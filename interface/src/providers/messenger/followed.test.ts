// @vitest-environment jsdom
import { act } from 'react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { passArea } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import { notReady } from '@/lib/messenger/not-ready'
import { createFollowed, useFollowed } from './followed'
import { openHook } from './testing'

type Row = { id: string; tags: string[] }
type Call<T> = { done(answer: T): Promise<void>; fail(error: Error): Promise<void> }

/** A server that answers when the test says so. */
function slow<T>(calls: Call<T>[]) {
  // Questions wait in the order they were asked, so a test can answer the third before the second.
  return () =>
    new Promise<T>((done, fail) =>
      calls.push({
        // `act` lets React render what the answer changed before the test looks.
        done: answer => act(async () => done(answer)),
        fail: error => act(async () => fail(error)),
      }),
    )
}

/**
 * New objects at each call: where a test finds the same object again, `followed` has kept it.
 */
const rows = (...ids: string[]): Row[] => ids.map(id => ({ id, tags: [id] }))

async function open() {
  const questions: Call<readonly Row[]>[] = []
  const orders: Call<void>[] = []
  let changed = () => {}
  const followed = createFollowed<readonly Row[]>({
    ask: slow(questions),
    // With a `listen`, nothing is asked by the minute; a test says itself when something changed.
    listen(_api, _key, told) {
      changed = told
      return []
    },
  })
  const hook = await openHook({ ...notReady } as MessengerApi, () => useFollowed(followed))
  const order = slow(orders)
  return {
    hook,
    questions,
    orders,
    // Undefined while there is no value, which differs from the empty string of an empty list.
    ids: () =>
      hook
        .now()
        .value?.map(({ id }) => id)
        .join(''),
    remove: (id: string) =>
      act(async () => {
        // Filters whatever list it is given, so it can be laid over a newer answer too.
        const show = (now: readonly Row[]) => now.filter(row => row.id !== id)
        hook
          .now()
          .change({ request: order, show })
          .catch(() => {})
      }),
    async change() {
      changed()
      // Waits out `SETTLE_MS`, after which one new question is on its way.
      await act(() => vi.advanceTimersByTimeAsync(400))
    },
  }
}

beforeEach(() => {
  vi.useFakeTimers()
  // One test moves on to another account, so each begins again with this one.
  passArea('ann')
})
afterEach(() => vi.useRealTimers())

it('shows the newest answer, whichever comes last, and keeps what is the same', async () => {
  const { hook, questions, ids, change } = await open()
  expect(hook.now()).toMatchObject({ loading: true, fresh: false })
  await questions[0]!.done(rows('a', 'b'))
  const before = hook.now().value!
  await change()
  await change()
  await questions[2]!.done(rows('a', 'b', 'c'))
  // Question 2 comes after question 3 was shown, so its answer is dropped.
  await questions[1]!.done(rows('a'))
  expect(ids()).toBe('abc')
  expect(hook.now().value![0]).toBe(before[0])

  const shown = hook.now().value
  await change()
  await questions[3]!.done(rows('a', 'b', 'c'))
  // Equal data keeps even the list itself, not only its rows.
  expect(hook.now().value).toBe(shown)
})

it('takes back what was refused and nothing else', async () => {
  const { questions, orders, ids, remove, change } = await open()
  await questions[0]!.done(rows('a', 'b', 'c'))
  await remove('a')
  await remove('b')
  await change()
  // The answer still has a and b, but both removals are pending and lie over it, which leaves c
  // and d.
  await questions[1]!.done(rows('a', 'b', 'c', 'd'))
  expect(ids()).toBe('cd')
  // Only the step that hid a is dropped; b stays hidden, as its order is still open.
  await orders[0]!.fail(new Error('no_right'))
  expect(ids()).toBe('acd')
})

it('brings nothing back with an answer that was on its way before the change', async () => {
  const { questions, orders, ids, remove, change } = await open()
  await questions[0]!.done(rows('a', 'b'))
  await change()
  await remove('a')
  // The agreed change is made to the known list, and question 2, asked before, is marked as
  // outdated. Since it may lack the change, a third is asked.
  await orders[0]!.done()
  await questions[1]!.done(rows('a', 'b'))
  expect(ids()).toBe('b')
  await questions[2]!.done(rows('b', 'c'))
  expect(ids()).toBe('bc')
})

it('forgets the account that was left, with all that was on its way', async () => {
  const { hook, questions, orders, ids, remove, change } = await open()
  await questions[0]!.done(rows('a', 'b'))
  await change()
  await remove('a')
  await act(async () => passArea('bob'))
  expect(hook.now().value).toBeNull()
  // Both the answer and the refusal belong to the account that was left, so neither may bring a
  // list back.
  await questions[1]!.done(rows('a', 'b'))
  await orders[0]!.fail(new Error('no_right'))
  expect(ids()).toBeUndefined()
})

it('says why there is no answer, and has it once the network is back', async () => {
  const { hook, questions } = await open()
  const offline = new TypeError('Failed to fetch')
  await questions[0]!.fail(offline)
  expect(hook.now()).toMatchObject({ value: null, error: offline, loading: false })
  // Asks again only because an error stands. With nothing known yet, the error is cleared first,
  // so the screen shows loading.
  await act(async () => void window.dispatchEvent(new Event('online')))
  expect(hook.now()).toMatchObject({ error: null, loading: true })
  await questions[1]!.done(rows('a'))
  expect(hook.now()).toMatchObject({ value: rows('a'), loading: false, fresh: true })
})

it('asks again each minute for what nobody tells of, once there is something to keep up to date', async () => {
  const questions: Call<readonly Row[]>[] = []
  const followed = createFollowed<readonly Row[]>({ ask: slow(questions) })
  const hook = await openHook({ ...notReady } as MessengerApi, () => useFollowed(followed))
  // A minute and a little more, so that the 400 ms of settling fit in as well.
  const pass = () => act(() => vi.advanceTimersByTimeAsync(61_000))
  const failure = new Error('invite_invalid')
  await questions[0]!.fail(failure)
  await pass()
  // A question asked meanwhile would have cleared the error, so this shows that none was.
  expect(hook.now()).toMatchObject({ error: failure, loading: false })
  await act(async () => void hook.now().reload())
  // Index 1 belongs to the reload by hand; from its answer on there is a value, and the minute
  // counts.
  await questions[1]!.done(rows('a'))
  await pass()
  await questions[2]!.done(rows('b'))
  expect(hook.now().value).toEqual(rows('b'))
})
