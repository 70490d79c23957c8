/*
 * Checks that messages sort alike however they arrive and whichever way their times are written,
 * and that the accepted forms of a time give the same microseconds.
 */
import { expect, it } from 'vitest'
import { compareMessages, microsOf } from './message-order'

/** The same numbers on every run. */
function randomFrom(seed: number) {
  let state = seed
  return (limit: number) => {
    // The product stays below 2^53, so it is exact; the seed must not be 0, or it would stay 0.
    state = (state * 48271) % 2147483647
    return state % limit
  }
}

const START = Date.UTC(2025, 0, 31, 23, 59, 50)

/** As the page writes a time, or as the server does. */
function written(micros: number, byPage: boolean): string {
  const text = new Date(Math.floor(micros / 1000)).toISOString()
  if (byPage && micros % 1000 === 0) return text
  const digits = text.slice(20, 23) + String(micros % 1000).padStart(3, '0')
  // Trailing zeros go, and the dot with them when nothing follows: .500120 becomes .50012, .000000
  // vanishes.
  return `${`${text.slice(0, 19)}.${digits}`.replace(/\.?0*$/, '')}+00:00`
}

it('makes one list of messages, in whatever order they come', () => {
  const random = randomFrom(7)
  const messages = Array.from({ length: 10_000 }, (_, n) => {
    // Only 300 tenths of a second for 10,000 messages, so many share a moment and the id decides.
    // About a third may differ by up to 3 microseconds.
    const micros = START * 1000 + random(300) * 100_000 + (random(3) ? 0 : random(4))
    return { id: `${random(1000)}-${n}`, createdAt: written(micros, random(2) === 0), micros }
  })
  const expected = [...messages]
    .sort((a, b) => a.micros - b.micros || (a.id < b.id ? -1 : 1))
    .map(message => message.id)

  for (const seed of [1, 2, 3]) {
    const next = randomFrom(seed)
    const waiting = [...messages]
    const list: typeof messages = []
    while (waiting.length) {
      const [message] = waiting.splice(next(waiting.length), 1)
      let from = 0
      let to = list.length
      // Binary search for the first place whose message doesn't sort before this one; it works
      // only while the comparison is consistent.
      while (from < to) {
        const middle = (from + to) >> 1
        if (compareMessages(list[middle]!, message!) < 0) from = middle + 1
        else to = middle
      }
      list.splice(from, 0, message!)
    }
    expect(list.map(message => message.id)).toEqual(expected)
  }
})

it('reads every form in which a time is written', () => {
  const micros = Date.UTC(2025, 4, 6, 7, 8, 9) * 1000
  const forms = [
    '2025-05-06T07:08:09Z',
    ' 2025-05-06 07:08:09+00',
    '2025-05-06T12:38:09.000+0530',
    '2025-05-06T07:08:09',
  ]
  for (const form of forms) expect(microsOf(form), form).toBe(micros)
  // The seventh digit is cut off, not rounded.
  expect(microsOf('2025-05-06T07:08:09.1234569+00:00')).toBe(micros + 123_456)
  expect(microsOf('yesterday')).toBeNull()
})
