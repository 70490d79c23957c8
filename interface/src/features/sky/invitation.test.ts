// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { notReady } from '@/lib/messenger/not-ready'
import type { ToastRequest } from '@/lib/toast'

const DAY = 86_400_000
const shown: (ToastRequest | null)[] = []
beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-01-01') })
  localStorage.clear()
  shown.length = 0
})
afterEach(() => vi.useRealTimers())

/** One run of the app, on that day. */
async function run(day: number, hasMyStar: boolean | null) {
  vi.setSystemTime(new Date('2026-01-01').getTime() + day * DAY)
  // Fresh modules forget `tried`, as a restart would, while localStorage keeps its entries from
  // run to run.
  vi.resetModules()
  const toast = await import('@/lib/toast')
  toast.setToastHost(request => shown.push(request))
  const { maybeInviteToSky } = await import('./invitation')
  const api = { ...notReady, hasMyStar: async () => hasMyStar }
  const texts = { invite: 'A star?', action: 'Yes' }
  await maybeInviteToSky(api, texts)
  // The second call of the same run finds `tried` set and returns at once.
  await maybeInviteToSky(api, texts)
}

it('invites once, after three days, when it is known that there is no star', async () => {
  // Day 0 only stores the first visit, and day 2 is short of the wait. On day 3 the first answer
  // is null, so nothing is stored and the next run may ask again.
  for (const day of [0, 2]) await run(day, false)
  await run(3, null)
  expect(shown).toEqual([])
  await run(3, false)
  await run(9, false)
  expect(shown.map(toast => toast?.text)).toEqual(['A star?'])
})

it('leaves whoever has a star alone for good', async () => {
  await run(0, false)
  // The star found on day 4 is stored as an answer, so day 9 stays silent even though none is
  // reported then.
  await run(4, true)
  await run(9, false)
  expect(shown).toEqual([])
})
