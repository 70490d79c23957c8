/*
 * Runs several leads in one process, with a small queue in place of the browser's locks, and
 * checks that the chats are handed from tab to tab without two running at once. Each tab enters
 * `running` in `begin` and leaves it at the end of `finish`, and `most` keeps the largest number
 * seen together.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { pause } from '@/lib/timers'
import { until } from '../../../../../server/testing'
import { createLead, type Lead } from './lead'

/** Locks as browsers have them: one holder, the others in the order in which they came. */
function createLocks() {
  let line: Promise<unknown> = Promise.resolve()
  return {
    request(_: string, { signal }: { signal: AbortSignal }, work: () => Promise<void>) {
      const turn = line.then(() => {
        signal.throwIfAborted()
        return work()
      })
      // The queue goes on after a failed turn, while `turn` itself still rejects for whoever
      // asked.
      line = turn.catch(() => {})
      return turn
    },
  }
}

const tabs: Lead[] = []
let running: string[] = []
let most = 0
beforeEach(() => {
  vi.stubGlobal('navigator', { locks: createLocks() })
  running = []
  most = 0
})
afterEach(() => {
  for (const tab of tabs.splice(0)) tab.end()
  vi.unstubAllGlobals()
})

const SLOW_MS = 20

function open(tab: string): Lead {
  const lead = createLead('hand over', {
    async begin() {
      running.push(tab)
      most = Math.max(most, running.length)
      await pause(SLOW_MS)
    },
    async finish() {
      await pause(SLOW_MS)
      running = running.filter(each => each !== tab)
    },
    hear() {},
  })
  tabs.push(lead)
  return lead
}

test('each tab that is used gets its turn, one at a time, and keeps nothing waiting', async () => {
  const [a, b, c] = [open('a'), open('b'), open('c')]
  await a.take()
  const done: string[] = []
  // Somebody writes in one tab and is in the next before the first has let go.
  for (const [name, tab] of Object.entries({ b, c, a })) {
    void tab.take().then(() => done.push(name))
    // A quarter of what `begin` takes, so the next tab asks while the handover before it is still
    // under way.
    await pause(SLOW_MS / 4)
  }
  await until(() => done.length === 3)
  expect([most, done.toSorted()]).toEqual([1, ['a', 'b', 'c']])
  // The one that was used last goes on.
  await pause(10 * SLOW_MS)
  expect(running).toEqual(['a'])
})

test('a tab that can’t begin says so to whoever waits', async () => {
  const lead = createLead('no disk', {
    begin: async () => {
      throw new Error('no disk')
    },
    finish: async () => {},
    hear() {},
  })
  tabs.push(lead)
  // After a failure the lead waits a minute before it tries again; the second `take` has to cut
  // that short and not hang.
  for (let n = 0; n < 2; n++) await expect(lead.take()).rejects.toThrow('secret_unavailable')
})
