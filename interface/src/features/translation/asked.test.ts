/*
 * Plays a busy server against the automatic translation with fake timers, and checks which ids go
 * out in which request.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { TranslationResult } from '@/lib/messenger/areas/messageTranslate'
import { notReady } from '@/lib/messenger/not-ready'
import { forgetMessageTranslations } from '@/lib/translate/translations'
import { createAuto } from './asked'

const items = ['a', 'b'].map(id => ({ id, body: 'Привет всем', mine: false }))
const ask = vi.fn<typeof notReady.translateMessages>()
const answer = (result: TranslationResult) => async (_: unknown, ids: string[]) =>
  Object.fromEntries(ids.map(id => [id, result]))

beforeEach(() => {
  vi.useFakeTimers()
  forgetMessageTranslations()
  ask.mockReset()
})
afterEach(() => vi.useRealTimers())

it('asks a busy server again half a minute later, for what comes meanwhile at once', async () => {
  ask
    .mockImplementationOnce(answer({ error: 'mt_busy' }))
    .mockImplementation(answer({ text: 'Hi', source: 'ru' }))
  const auto = createAuto('message')
  const see = (some: typeof items) =>
    auto.see({ api: { ...notReady, translateMessages: ask }, target: 'en', items: some })
  see(items)
  // Long enough for the 400 ms of settling: a and b have been asked for and refused by now.
  await vi.advanceTimersByTimeAsync(1000)
  const all = [...items, { id: 'c', body: 'Пока', mine: false }]
  see(all)
  see(all)
  await vi.advanceTimersByTimeAsync(40_000)
  // Seeing c twice still makes one request, as the second call restarts the settling. a and b wait
  // out their 30 seconds, then settle for 400 ms and go out again.
  expect(ask.mock.calls.map(([, ids]) => ids)).toEqual([['a', 'b'], ['c'], ['a', 'b']])
})
