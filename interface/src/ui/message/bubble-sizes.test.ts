// @vitest-environment jsdom
import { expect, it } from 'vitest'
import type { Attachment } from '@/lib/messenger/records/message'
import { bubbleLimit, bubbleSizes, photoSize, videoSize } from './bubble-sizes'

/**
 * Without both sides `aspectOf` takes its fallback, 0.75 for a photo.
 */
const photo = (width?: number, height?: number): Attachment => ({
  kind: 'image',
  url: 'a.jpg',
  mime: 'image/jpeg',
  width,
  height,
})
/**
 * Exactly `LONG_CAPTION`, the shortest caption that counts as long.
 */
const long = 'x'.repeat(140)

// A lane of 348 makes a chat of 380, and 0.62 × 380 gives the width 235.6. The strip's aspect of
// 0.1 is divided as 0.5, hence 471.2 high; under the long caption it is raised to 0.75, hence
// 314.1.
it.each<[string, number, boolean, Attachment, string, number, number]>([
  ['a photo in a narrow chat', 348, false, photo(800, 600), '', 235.6, 176.7],
  ['one of unknown size', 348, false, photo(), '', 235.6, 314.1],
  ['a strip, cut to twice its width', 348, false, photo(100, 1000), '', 235.6, 471.2],
  ['a strip over a long caption', 348, false, photo(100, 1000), long, 235.6, 314.1],
  ['one in a wide chat', 700, false, photo(800, 600), '', 440, 330],
  ['one in a wide channel', 600, true, photo(800, 600), '', 600, 450],
  ['an upright one in a narrow channel', 348, true, photo(600, 800), '', 348, 464],
])('%s', (_, lane, feed, given, caption, width, height) => {
  const size = photoSize(given, caption, bubbleSizes(lane, feed))
  expect([size.width, size.height].map(side => Math.round(side * 10) / 10)).toEqual([width, height])
})

// The video's 416 and its padding of 24 make the limit of 440. The album in the narrow chat gets
// the content width, 0.78 × 348 rounded down to 271.
it('gives a bubble the width of its photo, and a video its padding', () => {
  const sizes = bubbleSizes(700, false)
  expect(bubbleLimit('photo', photo(600, 800), '', sizes)).toBe(345)
  expect(bubbleLimit('video', photo(1600, 900), '', sizes)).toBe(440)
  expect(videoSize(photo(1600, 900), false, sizes)).toEqual({ width: 416, height: 234 })
  expect(bubbleLimit('album', photo(), '', bubbleSizes(348, false))).toBe(271)
  expect(bubbleLimit(undefined, undefined, '', sizes)).toBeUndefined()
})
