/*
 * Keeps one's own GIFs in a list in memory, newest first, up to a shared limit.
 */
import { MY_GIFS_LIMIT } from '@/lib/gifs/mine'
import type { GifsApi, SavedGif } from '@/lib/messenger/areas/gifs'
import { newUuid } from '@/lib/messenger/ids'

/** They last as long as the page. */
export function gifs() {
  let mine: readonly SavedGif[] = []
  return {
    myGifs: async () => [...mine],
    async addMyGif({ bytes, poster, ...facts }) {
      if (mine.length >= MY_GIFS_LIMIT) throw new Error('VE072')
      // Of `bytes` only the length is kept, and of the poster only its address. The bytes
      // themselves are not part of the saved entry.
      const gif = {
        ...facts,
        id: newUuid(),
        poster: poster?.uri ?? null,
        size: bytes.length,
        createdAt: new Date().toISOString(),
      }
      mine = [gif, ...mine]
      return gif
    },
    async removeMyGif(gifId) {
      mine = mine.filter(({ id }) => id !== gifId)
    },
  } satisfies GifsApi
}
