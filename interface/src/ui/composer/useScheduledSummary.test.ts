// @vitest-environment jsdom
import { act } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import type { MessengerApi } from '@/lib/messenger/api'
import type { ScheduledSummary } from '@/lib/messenger/areas/scheduled'
import { openHook } from '@/providers/messenger/testing'
import { useScheduledSummary } from './useScheduledSummary'

// The first test fakes the clock; without this the second would inherit it.
afterEach(() => void vi.useRealTimers())

it('asks again and again until a message that is due in days has gone out', async () => {
  vi.useFakeTimers()
  // The faked clock drives `Date.now()` in the stub as well, so its answer changes by itself once
  // this time has passed.
  const due = Date.now() + 48 * 3_600_000
  const scheduledSummary = async (): Promise<ScheduledSummary> =>
    Date.now() < due
      ? { count: 1, failed: 0, next: new Date(due).toISOString() }
      : { count: 0, failed: 0, next: null }
  const api = { scheduledSummary } as unknown as MessengerApi
  const screen = await openHook(api, () => useScheduledSummary(api, 'a', true))
  expect(screen.now().summary?.count).toBe(1)
  // 49 steps of one hour end an hour past the due time. Each is awaited inside `act`, so an answer
  // can settle and the hook can set its next wait before the clock moves on.
  for (let hours = 0; hours <= 48; hours++) await act(() => vi.advanceTimersByTimeAsync(3_600_000))
  expect(screen.now().summary?.count).toBe(0)
  await screen.close()
})

it('shows the newest answer alone, and nothing of another chat', async () => {
  const asked: { resolve(summary: ScheduledSummary): void; reject(error: Error): void }[] = []
  const scheduledSummary = () =>
    new Promise<ScheduledSummary>((resolve, reject) => asked.push({ resolve, reject }))
  const api = { scheduledSummary } as unknown as MessengerApi
  const counted = (count: number): ScheduledSummary => ({ count, failed: 0, next: null })
  const screen = await openHook(api, () => useScheduledSummary(api, 'a', true))
  const count = () => screen.now().summary?.count

  void screen.now().refresh()
  await act(async () => asked[1]!.resolve(counted(2)))
  // The request made on opening answers last. Its turn is 1 while the latest is 2, so the hook
  // drops it.
  await act(async () => asked[0]!.resolve(counted(1)))
  expect(count()).toBe(2)
  void screen.now().refresh()
  await act(async () => asked[2]!.reject(new Error('offline')))
  expect(count()).toBe(2)

  await screen.render(() => useScheduledSummary(api, 'b', true))
  expect(count()).toBeUndefined()
  // This zero is stored because an answer for the other chat is already held; as the very first
  // answer it would leave the summary undefined.
  await act(async () => asked[3]!.resolve(counted(0)))
  expect(count()).toBe(0)
  await screen.close()
})
