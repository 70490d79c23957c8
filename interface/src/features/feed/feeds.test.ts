// @vitest-environment jsdom
import { act } from 'react'
import { expect, it, vi } from 'vitest'
import type { FeedPost } from '@/lib/messenger/areas/channels'
import { notReady } from '@/lib/messenger/not-ready'
import { useFollowed } from '@/providers/messenger/followed'
import { openHook } from '@/providers/messenger/testing'
import { feeds } from './feeds'

it('is read anew by whoever comes back to the window, and by nobody who is reading it', async () => {
  vi.useFakeTimers()
  const browseFeed = vi.fn(async () => [{ id: `post ${browseFeed.mock.calls.length}` }] as FeedPost[])
  const hook = await openHook({ ...notReady, browseFeed }, () => useFollowed(feeds, 'all en'))
  const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
  const look = async () => {
    dispatchEvent(new Event('focus'))
    await pass(1000)
    return hook.now().value?.map(({ id }) => id)
  }
  expect(await look()).toEqual(['post 1'])
  await pass(8 * 3_600_000)
  expect(browseFeed).toHaveBeenCalledTimes(1)
  expect(await look()).toEqual(['post 2'])
  expect(await look()).toEqual(['post 2'])
  await hook.close()
  vi.useRealTimers()
})
