/*
 * Follows a mute choice through its stages: shown at once, then kept as taken or dropped when
 * refused, and finally given up for what a newer list says. Requests are answered by hand, so the
 * tests decide what happens in between.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { mutedOf, setMuteOverride, settleMutes, toggleMuted } from './mutes'

afterEach(() => {
  vi.useRealTimers()
  // The choices live in the module, so one test would leak into the next; without a state this
  // clears both the pending and the taken one.
  setMuteOverride('c')
})

/** A server that answers each request when it is told to. */
function server() {
  const asked: { muted: boolean; answer: (error?: Error) => void }[] = []
  const send = (_id: string, muted: boolean) =>
    new Promise<void>((done, refuse) => {
      asked.push({ muted, answer: error => (error ? refuse(error) : done()) })
    })
  return { asked, send }
}

it('shows a change before the server answers, and takes it back when it is refused', async () => {
  const { asked, send } = server()
  const change = toggleMuted('c', false, send)
  expect([mutedOf('c', false), asked[0]?.muted]).toEqual([true, true])
  asked[0]!.answer(new Error('offline'))
  await expect(change).rejects.toThrow('offline')
  expect([mutedOf('c', false), mutedOf('c', true)]).toEqual([false, true])
})

it('believes the list again once it was asked for after the change', async () => {
  vi.useFakeTimers()
  const before = Date.now()
  vi.advanceTimersByTime(10)
  await toggleMuted('c', false, async () => {})
  // This list was asked for 10 ms before the change, so it can't know of it.
  settleMutes(before)
  expect(mutedOf('c', false)).toBe(true)
  vi.advanceTimersByTime(10)
  settleMutes(Date.now())
  expect(mutedOf('c', false)).toBe(false)
})

it('keeps the last of two quick presses, and what was taken when that one is refused', async () => {
  const { asked, send } = server()
  const first = toggleMuted('c', false, send)
  const second = toggleMuted('c', false, send)
  expect(asked.map(({ muted }) => muted)).toEqual([true, false])
  asked[0]!.answer()
  await first
  // The first answer is taken as muted, but the second press is still waiting and goes first. Once
  // that is refused, the taken one shows through again.
  expect(mutedOf('c', false)).toBe(false)
  asked[1]!.answer(new Error('offline'))
  await expect(second).rejects.toThrow()
  expect(mutedOf('c', false)).toBe(true)
})
