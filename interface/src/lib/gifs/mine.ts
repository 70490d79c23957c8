import type { SavedGif } from '@/lib/messenger/areas/gifs'
import type { VideoToSend } from '@/lib/messenger/records/outgoing'

// The GIFs that a person keeps: short films of their own.

export const MY_GIFS_LIMIT = 200
export const MY_GIF_MAX_MS = 15_000
export const MY_GIF_MAX_BYTES = 8 * 2 ** 20
/** Files often are a little longer than they say. */
export const MY_GIF_LATEST_END_MS = 15_500

/** The newest first, each once. */
export function orderGifs(gifs: readonly SavedGif[]): SavedGif[] {
  const byTime = [...gifs].sort((a, b) =>
    a.createdAt < b.createdAt ? 1 : a.createdAt > b.createdAt ? -1 : 0,
  )
  const first = new Map<string, SavedGif>()
  for (const gif of byTime) if (!first.has(gif.id)) first.set(gif.id, gif)
  return [...first.values()].slice(0, MY_GIFS_LIMIT)
}

type Film = { size?: number; durationMs?: number; gif: boolean }

/** Whether a film of a chat is short and small enough to be kept. */
export const savableFromChat = ({ size = 0, durationMs = 0, gif }: Film): boolean =>
  size <= MY_GIF_MAX_BYTES && (gif || (durationMs > 0 && durationMs <= MY_GIF_LATEST_END_MS))

export const myGifUpload = (gif: SavedGif): VideoToSend => ({
  uri: gif.uri,
  mime: gif.mime,
  width: gif.width,
  height: gif.height,
  durationMs: gif.durationMs,
  size: gif.size,
  poster: gif.poster
    ? {
        uri: gif.poster,
        width: gif.width,
        height: gif.height,
        file: gif.posterFile,
        size: gif.posterFile?.size,
      }
    : undefined,
  gif: true,
  file: gif.file,
  reuseKey: `my:${gif.id}`,
})
