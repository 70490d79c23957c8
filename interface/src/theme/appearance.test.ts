// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'

/**
 * Has to match the key in the module, or the records written here would not be found.
 */
const KEY = 'velmo.appearance'

/** The page as it starts with this record in its storage. */
async function start(stored?: unknown) {
  // Undefined leaves the storage empty, whereas null is written as a record. The module reads its
  // record while it is imported, so the old copy must be dropped first for each start to read
  // afresh.
  if (stored !== undefined) localStorage.setItem(KEY, JSON.stringify(stored))
  vi.resetModules()
  return import('./appearance')
}

beforeEach(() => localStorage.clear())

test.each([
  ['no record', undefined, {}],
  ['null', null, {}],
  ['a list', [], {}],
  ['a merged theme', { theme: 'sky' }, { accent: 'sky' }],
  ['a merged theme with another accent', { theme: 'rose', accent: 'mint' }, { accent: 'mint' }],
  ['an accent on a scene', { theme: 'halloween', accent: 'sky' }, { theme: 'halloween', accent: 'sky' }],
  ['foreign ids', { theme: 'constructor', accent: 'neon' }, {}],
  [
    'damage beside good fields',
    {
      nightFrom: 24,
      nightTo: 5,
      textSize: 19,
      bubbleRadius: 22,
      night: 'Black',
      animations: 0,
      tapFlip: 1,
      old: 1,
    },
    { nightTo: 5, bubbleRadius: 22 },
  ],
  ['hours as text or fractions', { nightFrom: '22', nightTo: 7.5 }, {}],
])('restores %s', async (_, stored, differs) => {
  // `differs` names only what departs from the defaults. In the damaged record, 24 is no hour and
  // 19 no text size, so both fall back; `animations: 0` is not `false` and stays on, `tapFlip: 1`
  // is not `true` and stays off.
  const { getAppearance, DEFAULT_APPEARANCE } = await start(stored)
  expect(getAppearance()).toEqual({ ...DEFAULT_APPEARANCE, ...differs })
})

// Pumpkin belongs to no merged theme, so the plain blobs stay; Halloween keeps its own under any
// accent.
test('an accent on the plain theme brings its own blobs', async () => {
  const { blobsOf, DEFAULT_APPEARANCE } = await start()
  const blobs = (part: object) => blobsOf({ ...DEFAULT_APPEARANCE, ...part })
  expect(blobs({ accent: 'mint' })).toEqual(['#10B981', '#7BE0B8', '#FFD166'])
  expect(blobs({ accent: 'pumpkin' })).toEqual(['#2B4EFF', '#16C79A', '#FFB443'])
  expect(blobs({ theme: 'halloween', accent: 'sky' })).toEqual(['#5B2A86', '#FF7A1A', '#2E1A47'])
})

test('a change outlives the page, a reset forgets it', async () => {
  const first = await start()
  first.setAppearance({ theme: 'ocean', textSize: 20 })
  const second = await start()
  expect(second.getAppearance()).toMatchObject({ theme: 'ocean', textSize: 20 })
  second.resetAppearance()
  expect(second.getAppearance()).toEqual(second.DEFAULT_APPEARANCE)
  expect(localStorage.length).toBe(0)
})

// The first hour belongs to the night and the last does not; equal hours give no night at all.
test.each([
  [22, 7, '23:59', true],
  [22, 7, '06:59', true],
  [22, 7, '07:00', false],
  [22, 7, '21:59', false],
  [8, 20, '08:00', true],
  [8, 20, '20:00', false],
  [5, 5, '05:00', false],
])('with nights from %i to %i it is night at %s: %s', async (nightFrom, nightTo, clock, night) => {
  const { isNightHour, DEFAULT_APPEARANCE } = await start()
  // Without a zone the text is read as local time, which is what `getHours` returns.
  const time = new Date(`2026-03-04T${clock}:00`)
  expect(isNightHour({ ...DEFAULT_APPEARANCE, nightFrom, nightTo }, time)).toBe(night)
})
