/*
 * Checks two things: when searchPack calls back, and which words stickerFailure finds for an
 * error. The searches run on a fake clock, and each callback is noted with the time it came, so a
 * case is a plain list of names and milliseconds. A wrong order, a missing call and an extra one
 * all fail the same comparison.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { en } from '@/i18n/en'
import { setDbErrors } from '@/lib/errors/errors'
import type { StickerPack } from '@/lib/messenger/areas/stickers'
import { stickerFailure } from '@/ui/stickers/failure'
import { searchPack } from './search-pack'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

const pack: StickerPack = { id: 'p', title: 'Foxes', mine: false, stickers: [] }

/** What the person meets, and when. */
async function search(answerMs: number, answer: StickerPack | null | Error, leaveMs?: number) {
  const start = performance.now()
  const met: [string, number][] = []
  // Makes a callback that writes down its name and the milliseconds since the search began.
  const note = (what: string) => () => void met.push([what, Math.round(performance.now() - start)])
  const stop = searchPack({
    ask: () =>
      new Promise((done, fail) =>
        setTimeout(() => (answer instanceof Error ? fail(answer) : done(answer)), answerMs),
      ),
    onWait: note('spinner'),
    onFound: note('pack'),
    onLoose: note('offer'),
  })
  // Leaving calls the function that searchPack returned, while the search may still be running.
  if (leaveMs !== undefined) setTimeout(stop, leaveMs)
  // Well past the slowest answer of 2000, so late calls would be caught too. The async form lets
  // promise callbacks run between the timers.
  await vi.advanceTimersByTimeAsync(5000)
  return met
}

// The spinner comes at 700 and must stay 450, until 1150. A pack found at 900 shows at once, but a
// null answer at 900 waits the remaining 250. At 2000 that time has long passed, so the offer
// comes immediately; the rejected request counts as null.
it.each([
  ['a quick pack', 300, pack, [['pack', 300]]],
  [
    'a slow pack',
    900,
    pack,
    [
      ['spinner', 700],
      ['pack', 900],
    ],
  ],
  ['a loose sticker', 300, null, [['offer', 300]]],
  [
    'a loose one that takes long',
    900,
    null,
    [
      ['spinner', 700],
      ['offer', 1150],
    ],
  ],
  [
    'one that takes very long',
    2000,
    new Error('offline'),
    [
      ['spinner', 700],
      ['offer', 2000],
    ],
  ],
] as const)('the spinner for %s never flickers', async (_, ms, answer, met) => {
  expect(await search(ms, answer)).toEqual(met)
})

it('whoever has left meets nothing more', async () => {
  expect(await search(900, null, 100)).toEqual([])
  // The answer came at 900 and the offer was due at 1150: leaving at 1000 has to cancel that
  // second timer as well.
  expect(await search(900, null, 1000)).toEqual([['spinner', 700]])
})

const { myStickers, dbErrors } = en
// Errors come in several shapes: the code may be in a field or be the message itself, and the
// status may be a number or a string.
it.each([
  [Object.assign(new Error('not_ready'), { code: 'VE055' }), myStickers.notReady],
  [{ code: 'VE071', message: 'VE071', status: 403 }, dbErrors.VE071],
  [new Error('VE054'), dbErrors.VE054],
  [{ message: 'new row violates row-level security policy' }, myStickers.tooMany],
  [{ message: 'Unauthorized' }, myStickers.tooMany],
  [{ message: '', status: 403 }, myStickers.tooMany],
  [{ message: '', statusCode: '403' }, myStickers.tooMany],
  [new TypeError('Failed to fetch'), myStickers.failed],
  [undefined, myStickers.failed],
])('%j has words', (error, words) => {
  setDbErrors(dbErrors)
  expect(stickerFailure(error, en)).toBe(words)
})
