/*
 * Runs the follower on fake timers against an api that answers from a prepared list. Each test
 * lets time pass, or reports a change by hand, and then compares what the listener was told with
 * how often the api was asked.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ChatPrivacy } from './areas/privacy'
import { followPrivacy } from './follow-privacy'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const closed: ChatPrivacy = { autoDeleteSeconds: null, protected: true }
const open: ChatPrivacy = { autoDeleteSeconds: null, protected: false }

function follow(answers: (ChatPrivacy | null | Error)[]) {
  const told: (ChatPrivacy | null)[] = []
  let change = (_: ChatPrivacy) => {}
  const chatPrivacy = vi.fn(async () => {
    const answer = answers.shift()!
    if (answer instanceof Error) throw answer
    return answer
  })
  const watchChatPrivacy = (_: string, listener: typeof change) => {
    change = listener
    return () => {}
  }
  // The watch is set up within this call, so `change` reaches the follower as soon as it returns.
  const followed = followPrivacy({ chatPrivacy, watchChatPrivacy }, 'c', privacy => told.push(privacy))
  return { ...followed, told, chatPrivacy, change: (privacy: ChatPrivacy) => change(privacy) }
}

const offline = () => new Error('offline')

it('asks again after 2, 5 and 15 s, and then when there is reason to', async () => {
  const { told, chatPrivacy, again } = follow([offline(), offline(), offline(), offline(), closed])
  const asked = []
  // Zero only lets the first request fail. After the third retry no wait is left, so a whole
  // minute brings no fifth request.
  for (const wait of [0, 2000, 5000, 15_000, 60_000]) {
    await vi.advanceTimersByTimeAsync(wait)
    asked.push(chatPrivacy.mock.calls.length)
  }
  expect(asked).toEqual([1, 2, 3, 4, 4])
  again()
  await vi.advanceTimersByTimeAsync(0)
  expect(told).toEqual([closed])
})

it('takes null for an answer, and a change over an older answer', async () => {
  const unknown = follow([null])
  await vi.advanceTimersByTimeAsync(0)
  unknown.again()
  // Null counts as known, so `again` asks nothing.
  expect([unknown.told, unknown.chatPrivacy.mock.calls.length]).toEqual([[null], 1])

  const overtaken = follow([open])
  // The change comes while the first request is still under way, whose answer then no longer
  // counts.
  overtaken.change(closed)
  await vi.advanceTimersByTimeAsync(0)
  expect(overtaken.told).toEqual([closed])
})
