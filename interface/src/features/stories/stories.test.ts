/*
 * Pins down pure helpers of the stories by worked numbers: the crop box of a photo, the order and
 * counts of the authors' stack, and the hours a story has left.
 */
import { expect, it } from 'vitest'
import type { StoryAuthor } from '@/lib/messenger/areas/stories'
import { initialOf, stackOf } from './authors'
import { type Aspect, boxOf, type Edit } from './draft'
import { hoursLeft } from './StoryPlayer'

it.each<[Edit['turn'], Aspect, number[]]>([
  [0, 'original', [0, 0, 1600, 1200]],
  [0, 'square', [200, 0, 1200, 1200]],
  [0, 'story', [463, 0, 675, 1200]],
  [270, 'story', [150, 0, 900, 1600]],
  [90, 'portrait', [0, 50, 1200, 1500]],
])('cuts a photo of 1600 × 1200, turned by %i, as %s', (turn, aspect, box) => {
  // The box is x, y, width, height in the turned photo: by 270° it measures 1200 × 1600, so
  // "story" is 900 wide and starts at (1200 − 900) / 2 = 150.
  expect(Object.values(boxOf({ width: 1600, height: 1200 }, { turn, aspect }))).toEqual(box)
})

it('shows whoever has something new first, and counts stories', () => {
  const crowd = (...unseen: number[]) =>
    unseen.map((unseen, n) => ({ authorId: `${n}`, unseen, mine: n === 0 }) as StoryAuthor)
  const stack = (...unseen: number[]) => {
    const { shown, more, newStories } = stackOf(crowd(...unseen))
    return [shown.map(({ authorId }) => authorId).join(''), more, newStories]
  }
  // Author 0 is mine and stays out; 3 + 4 unseen give 7.
  expect(stack(0, 0, 3, 0, 4)).toEqual(['24', 0, 7])
  expect(stack(0, 0, 0, 0, 0)).toEqual(['123', 0, 0])
  // 105 others less the 3 shown leave 102, capped at 99.
  expect(stack(0, ...Array(105).fill(1))).toEqual(['123', 99, 105])
  expect(['Night Owl', '', '🦊 Fox'].map(initialOf)).toEqual(['N', '?', '🦊'])
})

it('says for how many hours a story is still there', () => {
  const now = Date.parse('2026-01-31T12:00:00Z')
  const after = (minutes: number) => hoursLeft(new Date(now - minutes * 60_000).toISOString(), now)
  // Hours round up, and never fall below 1.
  expect([10, 23 * 60 + 40, 25 * 60].map(after)).toEqual([24, 1, 1])
})
