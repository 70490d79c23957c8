/*
 * Checks that times handed out keep rising, that a chat key can be taken apart again, and that
 * random identifiers have the version 4 form.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { passTime, uniqueNow } from './clock'
import { chatKey, newUuid, readChatKey } from './ids'

afterEach(() => vi.useRealTimers())

it('never gives a time twice, nor an earlier one', () => {
  vi.useFakeTimers({ now: Date.UTC(2030, 0, 1) })
  const times = Array.from({ length: 50_000 }, uniqueNow)
  // The faked clock stands still, so the first 50,000 calls see one moment. Put back an hour, it
  // must still give times above the last one.
  vi.setSystemTime(Date.now() - 3_600_000)
  times.push(...Array.from({ length: 50_000 }, uniqueNow))
  expect(times.every((time, n) => !n || time > times[n - 1]!)).toBe(true)

  const restored = times.at(-1)! + 5000
  passTime(restored)
  // This must leave the mark of the line before standing.
  passTime(Number.NaN)
  expect(uniqueNow()).toBe(restored + 1)
})

it('finds the way back from a chat key', () => {
  for (const topicId of [undefined, null, 'topic-1']) {
    expect(readChatKey(chatKey('c-1', topicId))).toEqual({ conversationId: 'c-1', topicId })
  }
  expect(chatKey('c-1', null)).toBe('c-1~general')
})

it('makes random identifiers of the form that databases accept', () => {
  const ids = Array.from({ length: 1000 }, newUuid)
  expect(new Set(ids).size).toBe(1000)
  for (const id of ids) {
    expect(id).toMatch(/^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/)
  }
})
