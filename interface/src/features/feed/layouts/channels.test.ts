/*
 * Checks how posts are grouped into shelves and which cards of a shelf count as seen, on made-up
 * posts with just the fields used here.
 */
import { expect, it } from 'vitest'
import type { FeedPost } from '@/lib/messenger/areas/channels'
import { channelsOf, seenCards } from './channels'

const post = (conversationId: string, n: number) =>
  ({ id: `${conversationId}${n}`, conversationId, title: `${conversationId} ${n}` }) as FeedPost
const many = (channel: string, count: number) => Array.from({ length: count }, (_, n) => post(channel, n))

it('puts posts by channel, six of each at most, under the name of the first', () => {
  const [first, ...others] = many('a', 9)
  const channels = channelsOf([first!, ...many('b', 2), ...others])
  expect(channels.map(({ title, posts }) => [title, posts.length])).toEqual([
    ['a 0', 6],
    ['b 0', 2],
  ])
})

// Cards are 236 wide and start at 16, 260, 504; half is 118. Scrolled by 134, the first still
// shows 118; by 135 only 117.
it.each([
  [600, 0, 'a0 a1'],
  [600, 134, 'a0 a1 a2'],
  [600, 135, 'a1 a2'],
  [0, 0, ''],
])('a shelf %i wide, scrolled by %i, shows %s', (width, scrolled, seen) => {
  expect(
    seenCards(many('a', 4), width, scrolled)
      .map(({ id }) => id)
      .join(' '),
  ).toBe(seen)
})
