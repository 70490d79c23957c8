/*
 * Checks that the recent stickers and the panel's place survive damaged or odd stored data. A map
 * stands in for localStorage, and each test fills it before importing the module.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

const kept = new Map<string, string>()

beforeEach(() => {
  // Gives each test a newly evaluated module; otherwise a list held in memory could leak from one
  // test into the next.
  vi.resetModules()
  kept.clear()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, text: string) => void kept.set(key, text),
  })
})
afterEach(() => void vi.unstubAllGlobals())

const RECENT = 'velmo.stickers.recent'
const PLACE = 'velmo.stickers.place'

test('the latest 24 stickers are remembered, each once', async () => {
  const ids = Array.from({ length: 30 }, (_, n) => `pack/${n}`)
  // The number and the empty string are no sticker IDs and must be dropped on reading.
  kept.set(RECENT, JSON.stringify([7, '', ...ids]))
  const { recentStickers, rememberSticker, forgetSticker } = await import('./recent')
  expect(recentStickers()).toEqual(ids.slice(0, 24))
  rememberSticker('pack/2')
  expect(recentStickers()).toEqual(['pack/2', 'pack/0', 'pack/1', ...ids.slice(3, 24)])
  rememberSticker('new')
  rememberSticker('')
  forgetSticker('pack/0')
  // `new` pushes `pack/23` out of the full list, the empty ID changes nothing, and forgetting
  // `pack/0` leaves 23 entries, with nothing coming back to fill the gap.
  expect(recentStickers()).toEqual(['new', 'pack/2', 'pack/1', ...ids.slice(3, 23)])
  expect(JSON.parse(kept.get(RECENT)!)).toEqual(recentStickers())
})

const first = { kind: 'builtin', index: 0 }

// Each broken part falls back on its own: an unknown mode becomes emoji but keeps a valid tab, and
// a bad tab becomes the first built-in pack but keeps the mode.
test.each([
  ['nonsense', null],
  ['{"mode":"films","tab":{"kind":"mine"}}', { mode: 'emoji', tab: { kind: 'mine' } }],
  ['{"mode":"gifs","tab":{"kind":"builtin","index":2.5}}', { mode: 'gifs', tab: first }],
  ['{"mode":"stickers","tab":{"kind":"pack"}}', { mode: 'stickers', tab: first }],
  [
    '{"mode":"stickers","tab":{"kind":"builtin","index":3}}',
    { mode: 'stickers', tab: { kind: 'builtin', index: 3 } },
  ],
])('a panel left at %s opens at a place that exists', async (stored, place) => {
  kept.set(PLACE, stored)
  const { pickerPlace } = await import('./recent')
  expect(pickerPlace()).toEqual(place)
})
