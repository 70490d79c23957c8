/*
 * Tests the store of the server's own translations: when it asks, how long it polls, and what it
 * files or keeps. A fake api stands in for the server. The listener that the store registers is
 * caught, so that a test can push a translation as the server would.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { forgetTranslations, readTranslations } from '@/lib/messenger/cache/translations'
import { notReady } from '@/lib/messenger/not-ready'
import type { MessageView } from '@/lib/messenger/records/message'
import { createStored } from './stored'

const now = Date.parse('2026-01-05T12:00:00Z')
const written = (id: string, more: Partial<MessageView> = {}) =>
  ({ id, body: 'Привет всем', mine: false, createdAt: new Date(now).toISOString(), ...more }) as MessageView

let hear: (id: string, text: string) => void
const api = {
  ...notReady,
  messageTranslations: vi.fn<typeof notReady.messageTranslations>(),
  translationProgress: vi.fn<typeof notReady.translationProgress>(),
  watchTranslations: vi.fn<typeof notReady.watchTranslations>((_, listener) => {
    hear = listener
    return () => {}
  }),
}

let stored: ReturnType<typeof createStored>
beforeEach(() => {
  vi.useFakeTimers({ now })
  // The cache outlives a single store, so it is emptied before a new one is made.
  forgetTranslations()
  api.messageTranslations.mockReset().mockResolvedValue({})
  api.translationProgress.mockReset().mockResolvedValue({ found: {}, done: [] })
  stored = createStored()
  // Registers the listener, so hear belongs to the store of the current test.
  stored.follow({ api, language: 'en', isChannel: false })
})
afterEach(() => vi.useRealTimers())

it('asks once for all that is loaded, and polls twice where nothing is translated', async () => {
  const old = written('old', { createdAt: '2026-01-01T00:00:00Z' })
  // My own message and the draft aren't asked for, as this is no channel.
  stored.see([old, written('mine', { mine: true }), written('new'), written('draft-1')])
  stored.see([old, written('new')])
  const polls: number[] = []
  api.translationProgress.mockImplementation(async ids => {
    polls.push(Date.now() - now)
    // "old" is asked for once but not polled: it is older than the 120 seconds in which a
    // translation may still come.
    expect(ids).toEqual(['new'])
    return { found: {}, done: [] }
  })
  // Long past the last possible poll at 90 seconds, so the two that are counted show that polling
  // gave up.
  await vi.advanceTimersByTimeAsync(200_000)
  expect(api.messageTranslations.mock.calls).toEqual([[['old', 'new'], 'en']])
  expect(polls).toEqual([3000, 8000])
})

it('never files a translation of the old words under the new ones', async () => {
  let answer = (_: Record<string, string>) => {}
  // Held open, so that the edit happens while the question is on its way.
  api.messageTranslations.mockReturnValueOnce(new Promise(done => (answer = done)))
  stored.see([written('a')])
  const edited = written('a', { body: 'Пока всем', editedAt: '2026-01-05T12:00:01Z' })
  stored.see([edited])
  answer({ a: 'Hello all' })
  await vi.advanceTimersByTimeAsync(0)
  // It was asked under the key without an edit time, and the message now has another key, so the
  // answer is dropped.
  expect(stored.texts.get()).toEqual({})

  api.messageTranslations.mockResolvedValueOnce({ a: 'Bye all' })
  // For an edited message a pushed text isn't filed but makes the store ask again, and that answer
  // counts.
  hear('a', 'Hello all')
  await vi.advanceTimersByTimeAsync(0)
  expect(stored.texts.get()).toEqual({ 'en:a:2026-01-05T12:00:01Z': 'Bye all' })
})

it('keeps translations for the next time, but not of what deletes itself', () => {
  stored.see([written('a'), written('b', { expiresAt: '2026-01-06T12:00:00Z' })])
  hear('a', 'Hello')
  hear('b', 'Hush')
  expect(Object.values(stored.texts.get())).toEqual(['Hello', 'Hush'])
  // Both are shown, but b has an expiresAt and so isn't written to the cache.
  expect(readTranslations(['en:a:', 'en:b:'])).toEqual({ 'en:a:': 'Hello' })
})
