/*
 * Checks that choices are saved one at a time, that the newest waiting one replaces those before
 * it, and that leaving an account drops both. The fake server holds every request until the test
 * answers it, so each test decides what is chosen while a request is still running.
 */
import { expect, it } from 'vitest'
import { passArea } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import { createServerChoice } from './server-choice'

const api = {} as MessengerApi

/** A server that answers when it is told to. */
function open() {
  const asked: { value: string; answer: (error?: Error) => Promise<void> }[] = []
  const accepted: string[] = []
  const choice = createServerChoice<string>(
    (_, value) =>
      new Promise((done, fail) => {
        const answer = async (error?: Error) => {
          if (error) fail(error)
          else done(value)
          // A timer fires after pending promise callbacks, so the loop in `choose` has handled
          // this answer and sent any next request before the test goes on.
          await new Promise(next => setTimeout(next))
        }
        asked.push({ value, answer })
      }),
    value => accepted.push(value),
  )
  return { ...choice, asked, accepted, wished: () => choice.wish.get()?.value }
}

it('sends the last of several quick choices after the first, and shows it all the while', async () => {
  const { choose, asked, accepted, wished } = open()
  const all = ['a', 'b', 'c'].map(value => choose(api, value))
  expect([asked.length, wished()]).toEqual([1, 'c'])
  await asked[0]!.answer()
  expect([asked.map(({ value }) => value), accepted, wished()]).toEqual([['a', 'c'], ['a'], 'c'])
  await asked[1]!.answer()
  await Promise.all(all)
  expect([accepted, wished()]).toEqual([['a', 'c'], undefined])
})

it('a refusal of the last one leaves what was accepted; one that was replaced stays unsaid', async () => {
  const { choose, asked, accepted, wished } = open()
  const first = choose(api, 'a')
  void choose(api, 'b')
  // This refusal is swallowed because 'b' has replaced 'a' as the wish; the loop goes on to send
  // 'b'.
  await asked[0]!.answer(new Error('no'))
  expect(asked[1]!.value).toBe('b')
  void choose(api, 'c')
  await asked[1]!.answer()
  // Attached before the refusal arrives, or the rejection would go unhandled while `answer` waits.
  // The first call runs the whole loop, so it is the one that rejects.
  const refused = expect(first).rejects.toThrow('never')
  await asked[2]!.answer(new Error('never'))
  await refused
  expect([accepted, wished()]).toEqual([['b'], undefined])
})

it('a late answer changes nothing of the next account, and what waited is never sent', async () => {
  passArea('ann')
  const { choose, asked, accepted, wished } = open()
  const late = choose(api, 'a')
  void choose(api, 'b')
  passArea('bob')
  const next = choose(api, 'c')
  await asked[0]!.answer()
  await late
  expect([asked.map(({ value }) => value), accepted, wished()]).toEqual([['a', 'c'], [], 'c'])
  await asked[1]!.answer()
  await next
  expect(accepted).toEqual(['c'])
})
