/*
 * Runs the pure list functions on small hand-made chats: placing a message, keeping older history
 * before a fresh page, marking as read, and counting reactions. The ids double as bodies, so a
 * whole list can be compared as one line of text.
 */
import { describe, expect, it } from 'vitest'
import { applyReaction, insertByTime, markReadUpTo, olderToKeep } from './message-list'
import type { MessageView, Reaction } from './records/message'

/**
 * The default is the page's form with milliseconds; tests pass another fraction to get the
 * server's form with microseconds and an offset.
 */
const at = (seconds: number, fraction = '000Z') =>
  `2026-03-01T10:00:${String(seconds).padStart(2, '0')}.${fraction}`

const message = (id: string, createdAt: string, more: Partial<MessageView> = {}): MessageView => ({
  id,
  body: id,
  senderId: 'p',
  createdAt,
  mine: false,
  ...more,
})
const draft = (seconds: number) => message(`draft-${seconds}`, at(seconds), { mine: true, status: 'pending' })
const ids = (list: readonly MessageView[]) => list.map(({ id }) => id).join(' ')

describe('a message finds its place by time', () => {
  const shown = [message('a', at(1)), draft(2), message('c', at(5)), draft(6)]
  // Drafts are skipped in the search, so `x` at second 3 lands before `c` but after the draft of
  // second 2. Equal moments are settled by id, even when their texts differ.
  it.each([
    ['later than all, it comes after the drafts', message('x', at(9)), 'a draft-2 c draft-6 x'],
    ['older than the last shown, before it', message('x', at(3)), 'a draft-2 x c draft-6'],
    ['older than all, at the start', message('x', at(0)), 'x a draft-2 c draft-6'],
    [
      'of the same moment in another form, by id',
      message('b', at(5, '000000+00:00')),
      'a draft-2 b c draft-6',
    ],
    ['a microsecond later, after it', message('b', at(5, '000001+00:00')), 'a draft-2 c draft-6 b'],
  ])('%s', (_case, arrived, expected) => {
    expect(ids(insertByTime(shown, arrived))).toBe(expected)
  })
})

it('keeps older history before a page that begins inside it, and nothing across a gap', () => {
  const shown = [
    message('a', at(1)),
    draft(1),
    message('gone', at(2)),
    message('b', at(2)),
    message('c', at(3)),
  ]
  // The page begins at `b`, index 3. Going back from there, `gone` drops out because it has the
  // page's first time, then the draft because it is unsent; only `a` is left.
  expect(ids(olderToKeep(shown, [message('b', at(2)), message('c', at(3))]))).toBe('a')
  expect(olderToKeep(shown, [message('z', at(9))])).toEqual([])
  expect(olderToKeep(shown, [])).toEqual([])
})

it('marks what I sent until then as read, and leaves every other object alone', () => {
  const mine = { mine: true, status: 'sent' } as const
  const list = [
    message('a', at(1), mine),
    message('b', at(1)),
    message('c', at(2, '123456+00:00'), mine),
    message('d', at(3), mine),
    message('e', at(1), { mine: true, status: 'failed' }),
  ]
  // Compared in whole milliseconds: `c` at .123456 counts as .123 and is reached, though it is 456
  // microseconds past the limit.
  const read = markReadUpTo(list, at(2, '123Z'))
  expect(read.map(({ status }) => status)).toEqual(['read', undefined, 'read', 'sent', 'failed'])
  expect([read[1], read[3], read[4]]).toEqual([list[1], list[3], list[4]])
  expect(read[3]).toBe(list[3])
  // With nothing left to mark, the very same list comes back. An empty time reads as NaN, which no
  // message reaches.
  expect(markReadUpTo(read, at(2, '123Z'))).toBe(read)
  expect(markReadUpTo(list, '')).toBe(list)
})

it('counts reactions up and down, a sticker apart from its emoji', () => {
  const heart = { emoji: '❤️', sticker: null }
  const sticker = { emoji: '❤️', sticker: 's1' }
  let groups: Reaction[] | undefined
  // The groups carry over from call to call, so each expectation builds on the steps before it.
  const react = (...step: [{ emoji: string; sticker: string | null }, boolean, boolean]) => {
    groups = applyReaction(groups, ...step)
    return groups?.map(({ sticker, count, mine }) => [sticker, count, mine])
  }
  expect(react(heart, true, false)).toEqual([[null, 1, false]])
  expect(react(sticker, true, true)).toEqual([
    [null, 1, false],
    ['s1', 1, true],
  ])
  expect(react(heart, true, true)![0]).toEqual([null, 2, true])
  // Somebody else took theirs back, so mine stays. The next step brings the count to 0, and the
  // group goes.
  expect(react(heart, false, false)![0]).toEqual([null, 1, true])
  expect(react(heart, false, true)).toEqual([['s1', 1, true]])
  expect(react(sticker, false, true)).toBeUndefined()
})
