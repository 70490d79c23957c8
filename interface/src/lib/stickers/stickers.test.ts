/*
 * Checks the built-in stickers as callers find them, by id, by emoji and by pack, and then the two
 * functions that look for emoji in a text.
 */
import { expect, test } from 'vitest'
import { findSticker, packOfSticker, STICKER_PACKS, stickersForEmoji } from './catalogue'
import { isEmojiOnly, trailingEmoji } from './emoji-text'
import { namedStickers } from './names'

test('every name keeps its emoji and has its picture', () => {
  const stickers = STICKER_PACKS.flatMap(pack => pack.stickers)
  expect(stickers.length).toBe(270)
  // This cat is three code points, a cat, a joiner and a black square, and must come out of the
  // table in one piece.
  expect(namedStickers().get('halloween/cat')?.emoji).toBe('\u{1F408}\u200D\u2B1B')
  for (const { id, source } of stickers) expect(source.uri, id).toContain(`${id}.`)
  for (const { id, cover, stickers } of STICKER_PACKS)
    expect(
      stickers.map(({ source }) => source.uri),
      id,
    ).toContain(cover.uri)
})

test('built-in stickers are found by id and by emoji', () => {
  const first = STICKER_PACKS[0]!.stickers[0]!
  expect(first.id).toBe('tumbel-live/like')
  expect(findSticker('tumbel-live/like')).toBe(first)
  // Blanks around the emoji don't matter, and the answers follow the order of the packs.
  expect(stickersForEmoji(' 😎 ').map(({ id }) => id)).toEqual([
    'tumbel-live/cool',
    'velmi-cloud/cool',
    'axolotl/cool',
    'business/sunglasses',
    'beach/sunbathe',
    'dance/hiphop',
    'dragons/cool',
    'space-delivery/cool',
  ])
  expect(stickersForEmoji(' ')).toEqual([])
  expect(packOfSticker('axolotl-emotions/happy')).toBe('axolotl')
  // A name with its own folder isn't found under its pack's name.
  expect(findSticker('axolotl/happy')).toBeUndefined()
})

// A line break isn't a blank here, the digit of a keycap is no emoji, and blanks alone leave
// nothing after the trim.
test.each([
  ['👍 👍', true],
  ['👍\n👍', false],
  ['1\uFE0F\u20E3', false],
  ['  ', false],
  ['👍🏽', true],
  ['©', true],
])('only emoji: %j is %s', (text, only) => {
  expect(isEmojiOnly(text)).toBe(only)
})

// Only the last unbroken run counts, so a blank between two emoji drops the first.
test.each([
  ['ok 👍', '👍'],
  ['ok👍', ''],
  ['👍', '👍'],
  ['ok 👍 ', '👍'],
  ['ok 👍 🔥', '🔥'],
  ['ok 👨‍👩‍👧', '👨‍👩‍👧'],
  ['ok', ''],
])('the emoji that end %j are %j', (text, emoji) => {
  expect(trailingEmoji(text)).toBe(emoji)
})
