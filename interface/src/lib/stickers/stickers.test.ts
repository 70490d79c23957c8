import { expect, test } from 'vitest'
import { findSticker, packOfSticker, STICKER_PACKS, stickersForEmoji } from './catalogue'
import { isEmojiOnly, trailingEmoji } from './emoji-text'
import { namedStickers } from './names'

test('every name keeps its emoji, and a pack is whole or left out', () => {
  expect(namedStickers().size).toBe(270)
  expect(namedStickers().get('halloween/cat')?.emoji).toBe('\u{1F408}\u200D\u2B1B')
  expect(namedStickers().get('axolotl-emotions/happy')).toMatchObject({ emoji: '😊', pack: 'axolotl' })
  expect(namedStickers().has('axolotl/happy')).toBe(false)
  for (const { id, stickers } of STICKER_PACKS)
    expect(stickers.length, id).toBe([...namedStickers().values()].filter(({ pack }) => pack === id).length)
})

test('built-in stickers are found by id and by emoji', () => {
  const first = STICKER_PACKS[0]!.stickers[0]!
  expect(first.id).toBe('tumbel-live/like')
  expect(findSticker('tumbel-live/like')).toBe(first)
  expect(stickersForEmoji(' 👍 ')[0]).toBe(first)
  expect(stickersForEmoji(' ')).toEqual([])
  expect(packOfSticker('axolotl-emotions/happy')).toBe('axolotl')
  expect(findSticker('axolotl/happy')).toBeUndefined()
})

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
