// @vitest-environment jsdom
import { act } from 'react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { passArea } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import type { Sticker, StickerPack } from '@/lib/messenger/areas/stickers'
import { notReady } from '@/lib/messenger/not-ready'
import { stickerSoundOf } from '@/lib/sticker-sounds/registry'
import { customStickerId, customStickerUri, isCustomSticker } from '@/lib/stickers/custom'
import { myStickersForEmoji, useMyStickers } from './stickers'
import { openHook } from './testing'

/**
 * The number ends the id, padded with zeros, so that a test can read it back from the last two
 * characters.
 */
const sticker = (n: number, emoji = '🦊'): Sticker => ({
  id: customStickerId(`00000000-0000-4000-8000-${String(n).padStart(12, '0')}`),
  emoji,
  uri: `https://there/${n}`,
  animated: false,
  mine: true,
})
const pack = (id: string, ...stickers: Sticker[]): StickerPack => ({ id, title: id, mine: true, stickers })

// Fake timers let a test pass ten seconds without waiting for them.
beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

it('lists are asked anew when a panel opens, and only what was refused comes back', async () => {
  const [one, two, three] = [sticker(1), sticker(2), sticker(3)]
  // Plays the backend's list: removing takes from it, and each request gets it as it is by then.
  let stored = [one, two, three]
  const refusals: (() => void)[] = []
  const myStickers = vi.fn(async () => stored)
  const api = {
    ...notReady,
    myStickers,
    myStickerPacks: async () => [pack('foxes', sticker(4))],
    stickerSounds: async () => [{ id: two.id, sound: 'song', ms: 900 }],
    removeSticker: (id: string) =>
      new Promise<void>((done, fail) => {
        // Removing the first sticker hangs until the test calls the refusal; the others are
        // removed at once.
        if (id === one.id) return refusals.push(() => fail(new Error('no')))
        stored = stored.filter(each => each.id !== id)
        done()
      }),
  } as MessengerApi
  const hook = await openHook(api, () => useMyStickers(true))
  const shown = () => hook.now().list?.map(({ id }) => Number(id.slice(-2)))
  expect(shown()).toEqual([1, 2, 3])
  expect(stickerSoundOf(two.id)).toMatchObject({ file: 'song', ms: 900 })

  let refused: Promise<unknown> | undefined
  await act(async () => {
    // Not awaited, so that the second removal runs while this one hangs. The catch is attached
    // right away, or the later refusal would go unhandled.
    refused = hook
      .now()
      .remove(one.id)
      .catch(() => 'refused')
    await hook.now().remove(two.id)
  })
  // Both are gone from view, though the backend has confirmed just the second.
  expect(shown()).toEqual([3])
  await act(async () => refusals[0]!())
  // The first is back in its old place before 3, and the second stays away.
  expect([await refused, shown()]).toEqual(['refused', [1, 3]])

  const reopen = async () => {
    await hook.render(() => useMyStickers(false))
    await hook.render(() => useMyStickers(true))
  }
  myStickers.mockClear()
  await reopen()
  // Reopened right after the last request, the panel makes do with the list it has.
  expect(myStickers).not.toHaveBeenCalled()
  stored = [sticker(5), ...stored]
  await act(() => vi.advanceTimersByTimeAsync(10_000))
  await reopen()
  expect(myStickers).toHaveBeenCalledTimes(1)
  // After ten seconds it asks once and takes the backend's order, with the new sticker in front.
  expect(shown()).toEqual([5, 1, 3])
  await hook.close()
})

it('another account begins with nothing, whatever comes late', async () => {
  passArea('ann')
  // Replaced by the resolver of the pending request, so that the test decides when the first
  // account's list arrives.
  let answer = (_: Sticker[]) => {}
  const slow = { ...notReady, myStickers: () => new Promise<Sticker[]>(done => (answer = done)) }
  const hook = await openHook(slow as MessengerApi, () => useMyStickers(true))
  await act(async () => passArea('bob'))
  await hook.render(() => useMyStickers(true), { ...notReady, myStickers: async () => null })
  // The first account's list arrives when the second is already in, and must not show up there.
  await act(async () => answer([sticker(1)]))
  expect(hook.now().list).toBeNull()
  await hook.close()
  // Leaves no account behind for the tests that follow.
  passArea(null)
})

it('mine are found by their exact emoji, the loose ones first', () => {
  const list = Array.from({ length: 20 }, (_, n) => sticker(n, '❤️'))
  const packs = [pack('a', ...Array.from({ length: 10 }, (_, n) => sticker(n, '❤️')))]
  // 20 loose stickers and 10 from the pack match, but no more than 24 come back. As there are just
  // 20 different ids, some come twice: repeats aren't merged.
  expect(myStickersForEmoji(' ❤️ ', { list, packs })).toHaveLength(24)
  // This heart lacks the variation selector that the stickers' emoji has, so it is another text
  // and matches nothing.
  expect(myStickersForEmoji('❤', { list, packs })).toEqual([])
  expect(myStickersForEmoji('  ', { list: null, packs })).toEqual([])
})

it.each([
  ['u/6f1e0c5a-1b2c-1d3e-8f40-0123456789ab', true],
  ['u/6F1E0C5A-1b2c-1d3e-8f40-0123456789ab', false],
  ['u/6f1e0c5a-1b2c-1d3e-8f40-0123456789ab/..', false],
  ['dragons/hello', false],
  ['', false],
])('%j is a person’s own sticker: %s', (id, own) => {
  // Capital letters or anything after the id make it no sticker of a person's own.
  expect(isCustomSticker(id)).toBe(own)
  // A well-formed id isn't enough for an address: none of the five has one here.
  expect(customStickerUri(id)).toBeUndefined()
})
