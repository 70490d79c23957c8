/*
 * Makes several wishes for one post in a single synchronous pass, so the later ones meet a call
 * that is still out, then compares the calls sent, what `agreed` heard and how the promises ended.
 */
import { expect, it } from 'vitest'
import type { MessengerApi } from '@/lib/messenger/api'
import { wishLike } from './likes'

/** Answers to the calls in order; whatever isn't said goes well. */
const cases = [
  { wishes: [true, false, true], answers: [], calls: [true], agreed: [true], fails: false },
  { wishes: [true, false], answers: [], calls: [true, false], agreed: [true, false], fails: false },
  { wishes: [true], answers: ['lost'], calls: [true], agreed: [], fails: true },
  // Nobody knows whether the first call has arrived.
  { wishes: [true, false], answers: ['lost'], calls: [true, false], agreed: [false], fails: false },
  { wishes: [true, false], answers: ['', 'lost'], calls: [true, false], agreed: [true], fails: true },
]

it.each(cases)('of the wishes $wishes, with the answers $answers, the calls are $calls', async each => {
  const calls: boolean[] = []
  const agreed: boolean[] = []
  const feedReact = async (_id: string, on: boolean) => {
    calls.push(on)
    await Promise.resolve()
    // Calls for one post don't overlap, so after the wait the last entry is still this call.
    if (each.answers[calls.length - 1]) throw new Error('lost')
  }
  const ends = each.wishes.map(on =>
    wishLike({ feedReact } as unknown as MessengerApi, 'post', on, has => agreed.push(has)),
  )
  const results = await Promise.allSettled(ends)
  // Wishes made meanwhile share one end: the set has a single entry only if all were fulfilled or
  // all rejected.
  expect(new Set(results.map(({ status }) => status === 'rejected'))).toEqual(new Set([each.fails]))
  expect({ calls, agreed }).toEqual({ calls: each.calls, agreed: each.agreed })
})
