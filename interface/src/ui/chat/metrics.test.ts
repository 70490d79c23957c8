import { expect, it } from 'vitest'
import { wideMedia } from './lane'
import { pickerIndent, pickerRowHeight, pickerRowWidth, WAVE_WIDTH } from './metrics'

it('gives the row of reactions its room', () => {
  expect([
    pickerRowWidth(false),
    pickerRowHeight(false),
    pickerRowWidth(true),
    pickerRowHeight(true),
  ]).toEqual([330, 46, 298, 42])
  expect([300, 360, 400].map(width => pickerIndent(width, false, 40))).toEqual([0, 30, 40])
  expect(pickerIndent(0, true, 40)).toBe(40)
  expect(WAVE_WIDTH).toBe(124)
})

it.each([
  ['landscape', 600, false, undefined, 4 / 3, 440],
  ['a strip', 600, false, undefined, 1 / 3, 230],
  ['a strip under a cap', 600, false, 300, 1 / 3, 220],
  ['a strip in a narrow lane', 200, false, undefined, 1 / 3, 156],
  ['landscape in a channel', 600.7, true, undefined, 4 / 3, 600],
  ['upright in a channel', 600, true, undefined, 0.75, 420],
])('%s is as wide as fits', (_, lane, feed, cap, aspect, width) =>
  expect(wideMedia(lane, feed, cap).fit(aspect)).toBe(width),
)
