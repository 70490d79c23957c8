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
  // The id carries the number of calls so far, so `post 2` proves that the feed was asked exactly
  // twice.
  const browseFeed = vi.fn(async () => [{ id: `post ${browseFeed.mock.calls.length}` }] as FeedPost[])
  const hook = await openHook({ ...notReady, browseFeed }, () => useFollowed(feeds, 'all en'))
  const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
  // `hasFocus` is set before the event goes out, so that a listener that asks the document finds
  // it in step with the event.
  const turn = async (to: 'focus' | 'blur', ms: number) => {
    vi.spyOn(document, 'hasFocus').mockReturnValue(to === 'focus')
    dispatchEvent(new Event(to))
    await pass(ms)
    return hook.now().value?.map(({ id }) => id)
  }
  expect(await turn('focus', 3_600_000)).toEqual(['post 1'])
  // A look at another window.
  await turn('blur', 20_000)
  // Twenty seconds away is less than the minute in `ABSENCE_MS`, so the old posts stay.
  expect(await turn('focus', 1000)).toEqual(['post 1'])
  expect(await turn('blur', 8 * 3_600_000)).toEqual(['post 1'])
  // Eight hours away bring no question by themselves; the return brings one.
  expect(await turn('focus', 1000)).toEqual(['post 2'])
  // The lid was closed meanwhile.
  vi.setSystemTime(Date.now() + 3_600_000)
  // Setting the clock ahead runs no timers. The third question must come within these six seconds,
  // without any focus event.
  await pass(6000)
  expect(hook.now().value).toEqual([{ id: 'post 3' }])
  await hook.close()
  vi.useRealTimers()
})
