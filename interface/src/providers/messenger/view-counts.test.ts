// @vitest-environment jsdom
import { act } from 'react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { appActive } from '@/lib/app-active'
import { notReady } from '@/lib/messenger/not-ready'
import { createStore } from '@/lib/store'
import { openHook } from './testing'
import { useViewCounts, type ViewCounts } from './view-counts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  // The store outlives a test, so one that ended inactive would silence the next.
  appActive.set(true)
  vi.useRealTimers()
})
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))

const posts = Array.from({ length: 10 }, (_, n) => ({ id: `p${n}` }))

async function open() {
  const seePosts = vi.fn(async (ids: string[]) => ids.map(id => ({ id, views: 1 })))
  const counts = createStore<ViewCounts>({})
  const chat = { counts: true, messages: posts, inView: posts.slice(8) }
  const hook = await openHook({ ...notReady, seePosts }, () => useViewCounts(counts, chat))
  const show = (change: Partial<typeof chat>) =>
    hook.render(() => useViewCounts(counts, Object.assign(chat, change)))
  // Empties the list of calls, so each check sees only what was sent since the one before.
  const asked = () => seePosts.mock.calls.splice(0).map(([ids]) => ids.join(' '))
  return { seePosts, counts, show, asked, close: hook.close }
}

it('tells once of each post that was seen, and asks anew for those in view', async () => {
  const { seePosts, counts, show, asked, close } = await open()
  expect(asked()).toEqual(['p8 p9'])
  await pass(300)
  // The newest six are p4 to p9, but p8 and p9 were told of at the start.
  expect(asked()).toEqual(['p4 p5 p6 p7'])
  await show({ inView: [{ id: 'draft-1' }, posts[2]!, posts[9]!] })
  // The draft is left out and p9 was told of before, which leaves p2.
  expect(asked()).toEqual(['p2'])

  const told = vi.fn()
  counts.subscribe(told)
  await pass(15_000)
  // The refresh sends all posts in view, told or not. Their counts are still 1, so the store isn't
  // written and no subscriber hears of it.
  expect([asked(), told.mock.calls.length]).toEqual([['p2 p9'], 0])
  seePosts.mockResolvedValue([{ id: 'p9', views: 7 }])
  await pass(15_000)
  // Only p9 is in this answer; p2 keeps its count, and one write tells subscribers once.
  expect([counts.get().p9, counts.get().p2, told.mock.calls.length]).toEqual([7, 1, 1])
  await close()
})

it('counts nothing that nobody can see', async () => {
  const { show, asked, close } = await open()
  await show({ inView: posts.slice(0, 2) })
  await pass(300)
  // The newest six belong to whoever reads there.
  expect(asked()).toEqual(['p8 p9', 'p0 p1'])

  await act(async () => appActive.set(false))
  await show({ inView: posts.slice(2, 4) })
  await show({ inView: posts.slice(4, 5) })
  await pass(60_000)
  expect(asked()).toEqual([])
  await act(async () => appActive.set(true))
  // p2 and p3 came and went while the app was inactive, so they are never sent. Only p4, in view
  // at the return, is.
  expect(asked()).toEqual(['p4'])

  await show({ counts: false })
  await pass(60_000)
  expect(asked()).toEqual([])
  await close()
})
