/*
 * Checks which message effect plays, which are only marked, and what is remembered between page
 * loads. Each test gets an empty localStorage of its own and then loads the module anew, because
 * the module keeps the seen ids in a variable. A second load within a test therefore knows only
 * what the first one has stored.
 */
import { beforeEach, expect, it, vi } from 'vitest'

const HOUR = 3_600_000
const NOW = Date.UTC(2025, 5, 1)

beforeEach(() => {
  const stored = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, text: string) => void stored.set(key, text),
  })
})

/** The module as a freshly loaded page has it. */
async function reload() {
  vi.resetModules()
  return import('./effects')
}

const message = (id: string, hoursAgo: number, effect = 'heart') => ({
  id,
  effect,
  createdAt: new Date(NOW - hoursAgo * HOUR).toISOString(),
})

it('plays the newest of several effects once, and none of the others ever', async () => {
  let { pickEffect, markEffectSeen } = await reload()
  const messages = [
    message('old', 49),
    message('a', 2),
    message('b', 1),
    message('c', 1),
    message('x', 0, 'no'),
  ]
  // On equal times the earlier in the list wins, so b plays and not c. The unknown effect and the
  // draft aren't even marked.
  const { play, mark } = pickEffect([...messages, message('draft-1-0', 0)], NOW)
  expect(play?.id).toBe('b')
  expect(mark).toEqual(['old', 'a', 'b', 'c'])
  markEffectSeen(mark)
  ;({ pickEffect, markEffectSeen } = await reload())
  expect(pickEffect(messages, NOW)).toEqual({ play: null, mark: [] })
})

it('passes over an effect that nobody saw for two days', async () => {
  const { pickEffect } = await reload()
  // Exactly 48 hours is already too old, as the time must be later than the limit.
  expect(pickEffect([message('old', 48)], NOW)).toEqual({ play: null, mark: ['old'] })
})

it('remembers the last 400', async () => {
  const { effectSeen, markEffectSeen } = await reload()
  markEffectSeen(['first', 'first', 'draft-1-0'])
  // With "first", counted once, these make exactly 400, so one more id pushes it out.
  markEffectSeen(Array.from({ length: 399 }, (_, n) => `m${n}`))
  expect([effectSeen('first'), effectSeen('draft-1-0')]).toEqual([true, false])
  markEffectSeen(['last'])
  expect([effectSeen('first'), effectSeen('last')]).toEqual([false, true])
})

it('knows its effects and nothing else', async () => {
  const { effectGlyph, effectMs, validEffect } = await reload()
  expect([validEffect('snow'), effectGlyph('snow'), effectMs('snow')]).toEqual(['snow', '❄️', 2500])
  // On a plain object "toString" would be found through its prototype.
  expect([validEffect('toString'), effectGlyph('toString'), effectMs('toString')]).toEqual([null, '', 1500])
})
