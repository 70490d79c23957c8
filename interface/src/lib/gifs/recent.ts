/*
 * Keeps the GIFs sent lately in storage. recentGifs drops entries that readGif refuses, and
 * rememberGif removes an earlier entry with the same id before cutting the list.
 */
import { storage } from '@/lib/storage/storage'
import { type GifItem, readGif } from './search'

const KEY = 'velmo.gifs.recent'
const MOST = 30

/** The found GIFs that were sent lately, the latest first. */
export function recentGifs(): GifItem[] {
  const stored = storage.getJson<unknown>(KEY, [])
  return (Array.isArray(stored) ? stored : []).map(readGif).filter(found => found !== null)
}

export function rememberGif(gif: GifItem) {
  const others = recentGifs().filter(({ id }) => id !== gif.id)
  storage.setJson(KEY, [gif, ...others].slice(0, MOST))
}
