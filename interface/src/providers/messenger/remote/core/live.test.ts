import { expect, test, vi } from 'vitest'
import type { BackendClient } from '@/lib/backend/client'
import { openLive, type Row } from './live'

test('of many changes of one moment the first come at once and the others together, in order', async () => {
  vi.useFakeTimers()
  let change = (_: { new: Row; old: Row }) => {}
  const channel = {
    on: (_: string, _wish: object, hear: typeof change) => {
      change = hear
    },
    subscribe() {},
  }
  const db = { channel: () => channel, removeChannel: async () => {} } as unknown as BackendClient
  const heard: number[] = []
  const leave = openLive(db, 'messages:1', [
    { event: '*', table: 'messages', hear: ({ n }) => heard.push(n) },
  ])
  const all = Array.from({ length: 40 }, (_, n) => n)
  for (const n of all.slice(0, 20)) change({ new: { n }, old: {} })
  // Five are told singly; the other 15 wait for the end of the 100 ms moment.
  expect(heard).toEqual(all.slice(0, 5))
  await vi.advanceTimersByTimeAsync(100)
  expect(heard).toEqual(all.slice(0, 20))
  for (const n of all.slice(20)) change({ new: { n }, old: {} })
  // A moment that follows a burst starts with its five used up, so all 20 wait.
  expect(heard).toHaveLength(20)
  await vi.advanceTimersByTimeAsync(100)
  expect(heard).toEqual(all)

  // An empty moment has to pass before changes are told at once again.
  await vi.advanceTimersByTimeAsync(200)
  change({ new: { n: 40 }, old: {} })
  expect(heard).toHaveLength(41)
  for (const n of all) change({ new: { n }, old: {} })
  leave()
  await vi.advanceTimersByTimeAsync(200)
  // One change was counted already, so four more come through, 41 + 4 = 45. The 36 still waiting
  // are dropped after leaving.
  expect(heard).toHaveLength(45)
  vi.useRealTimers()
})

// A read is due when `quiet_ms` is at most the time since opening plus 3000: 4000 against 4500 is
// due, 30000 against 5000 isn't.
test.each([
  ['something changed since it was opened', { quiet_ms: 4000 }, 2000, true],
  ['something changed just before, when its module was still loading', { quiet_ms: 4000 }, 1500, true],
  ['nothing has changed for long', { quiet_ms: 30_000 }, 2000, false],
  ['the server doesn’t say', {}, 0, true],
])('joining a channel tells to read anew: %s', (_, response, ms, expected) => {
  vi.useFakeTimers()
  let report = (_: string) => {}
  const channel = {
    joinPush: { receivedResp: { status: 'ok', response } },
    subscribe(tell: typeof report) {
      report = tell
    },
  }
  const db = { channel: () => channel, removeChannel: async () => {} } as unknown as BackendClient
  const missed = vi.fn()
  openLive(db, 'members:1', [], { missed })
  vi.advanceTimersByTime(ms)
  report('SUBSCRIBED')
  expect(missed).toHaveBeenCalledTimes(Number(expected))
  report('CHANNEL_ERROR')
  report('SUBSCRIBED')
  // Joining again after a break always counts as missed.
  expect(missed).toHaveBeenCalledTimes(Number(expected) + 1)
  vi.useRealTimers()
})
