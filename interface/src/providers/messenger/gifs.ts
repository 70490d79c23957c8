import { useEffect } from 'react'
import { orderGifs } from '@/lib/gifs/mine'
import { onAccountLeft } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import type { GifToSave, SavedGif } from '@/lib/messenger/areas/gifs'
import { useMessenger } from './context'
import { createFollowed, useFollowed } from './followed'

/** An hour less than their links live. */
const FRESH_MS = 5 * 3_600_000
const askedAt = new WeakMap<MessengerApi, number>()

/** Those kept a moment ago play from the page's own copy. */
const fresh = new Map<string, SavedGif>()
onAccountLeft(() => fresh.clear())

const mine = createFollowed<readonly SavedGif[]>({
  async ask(api) {
    const gifs = await api.myGifs()
    askedAt.set(api, Date.now())
    return gifs && orderGifs(gifs.map(gif => fresh.get(gif.id) ?? gif))
  },
  once: true,
})

export const keepGif = (api: MessengerApi, file: GifToSave) =>
  mine('').change(api, {
    async request() {
      const gif = await api.addMyGif(file)
      fresh.set(gif.id, gif)
      return gif
    },
    accept: (now, gif) => orderGifs([gif, ...now]),
  })

/** The GIFs that the person keeps. `list` is null until they are known, and `offered` false where there are none. */
export function useMyGifs(on = true) {
  const api = useMessenger()
  const { value: list, error, loading, change, reload } = useFollowed(mine, '', on)
  useEffect(() => {
    if (on && Date.now() - (askedAt.get(api) ?? Date.now()) > FRESH_MS) void reload()
  }, [api, on, reload])
  return {
    list,
    error,
    reload,
    offered: list !== null || loading || error !== null,
    add: (file: GifToSave) => keepGif(api, file),
    remove: (gifId: string) =>
      change({
        async request() {
          await api.removeMyGif(gifId)
          fresh.delete(gifId)
        },
        show: now => now.filter(({ id }) => id !== gifId),
      }),
  }
}
