/*
 * Runs the storage wrapper against a fake `localStorage` over the `kept` map, where `room` is the
 * longest text accepted and `writes` counts attempts, refused ones too. The tests import the
 * module themselves after `vi.resetModules()`, because its evictors live at module level and would
 * carry over. Changing `room` inside an evictor plays the part of freed space.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

let room: number
let writes: number
const kept = new Map<string, string>()

beforeEach(() => {
  vi.resetModules()
  kept.clear()
  room = Number.POSITIVE_INFINITY
  writes = 0
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem(key: string, text: string) {
      writes += 1
      if (text.length > room) throw new DOMException('full', 'QuotaExceededError')
      kept.set(key, text)
    },
    removeItem: (key: string) => kept.delete(key),
  })
})
afterEach(() => vi.unstubAllGlobals())

test('a full storage asks its caches in turn until one gives room', async () => {
  const { onMakeRoom, storage } = await import('./storage')
  room = 2
  const calls: string[] = []
  onMakeRoom(() => {
    calls.push('empty')
    return false
  })
  onMakeRoom(() => {
    calls.push('gives')
    room = 100
    return true
  })
  onMakeRoom(() => {
    calls.push('spared')
    return true
  })
  expect(storage.set('a', 'long text')).toBe(true)
  expect(calls).toEqual(['empty', 'gives'])
})

test('gives up after three retries, and an evictor that writes starts no second round', async () => {
  const { onMakeRoom, storage } = await import('./storage')
  room = 0
  const evictor = vi.fn(() => {
    expect(storage.setJson('inner', 1)).toBe(false)
    return true
  })
  onMakeRoom(evictor)
  expect(storage.set('a', 'x')).toBe(false)
  expect(evictor).toHaveBeenCalledTimes(3)
  // The outer write is tried four times, and the evictor runs after the first three failures. Each
  // run tries one inner write, whose own call for room is refused at once because an eviction is
  // under way.
  expect(writes).toBe(4 + 3)
})

// An empty text counts as nothing stored, while the text `null` is valid JSON and comes back as
// null instead of the fallback.
test.each([
  [undefined, 'fallback'],
  ['', 'fallback'],
  ['{half', 'fallback'],
  ['null', null],
  ['[1]', [1]],
])('reads the stored text %j as %j', async (text, value) => {
  const { storage } = await import('./storage')
  if (text !== undefined) kept.set('a', text)
  expect(storage.getJson('a', 'fallback')).toEqual(value)
})

test('a page without storage reads nothing and takes every write', async () => {
  vi.stubGlobal('localStorage', undefined)
  const { storage } = await import('./storage')
  expect([storage.get('a'), storage.set('a', 'x'), storage.getJson('a', 1)]).toEqual([null, true, 1])
})
