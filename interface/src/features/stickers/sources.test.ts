// @vitest-environment jsdom
import { act } from 'react'
import { expect, it } from 'vitest'
import { notReady } from '@/lib/messenger/not-ready'
import { openHook } from '@/providers/messenger/testing'
import { rememberSticker } from '@/ui/stickers/recent'
import { usePanelSources } from './sources'

it('what is picked never moves what is in sight', async () => {
  const hook = await openHook(notReady, () => usePanelSources(null))
  // The key of the source that is shown and its first two stickers at most.
  const shown = () => {
    const { key, stickers } = hook.now().shownFor({ kind: 'recent' })
    return [key, ...stickers.slice(0, 2).map(({ id }) => id)]
  }
  const pick = (id: string) => act(async () => rememberSticker(id))
  const choose = () => act(async () => hook.now().refresh())

  // Nothing has been sent yet, so the recent tab falls back to the first builtin pack.
  const first = ['builtin 0', 'tumbel-live/like', 'tumbel-live/dislike']
  expect(shown()).toEqual(first)
  await pick('dragons/hello')
  // The recent source exists by now, but its order is still the empty one from the start, so the
  // fallback stays in sight.
  expect(shown()).toEqual(first)
  expect(hook.now().sources[0]!.key).toBe('recent')
  await choose()
  expect(shown()).toEqual(['recent', 'dragons/hello'])
  await pick('dragons/love')
  // The newer pick waits in the store until refresh copies it into the order.
  expect(shown()).toEqual(['recent', 'dragons/hello'])
  await choose()
  expect(shown()).toEqual(['recent', 'dragons/love', 'dragons/hello'])
  await hook.close()
})
