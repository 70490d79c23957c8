/*
 * Keeps a list in the page's storage and in a store at once, so that those who use it see a change
 * made here or in another tab.
 */
import { createStore, useStore } from '@/lib/store'
import { onStoredElsewhere, storage } from './storage'

/** What was chosen lately, the latest first, under a key of the page's storage. */
export function createRecentList(key: string, most = 24) {
  const read = (): readonly string[] => {
    const stored = storage.getJson<unknown>(key, [])
    // Anything but an array counts as empty, and entries that are empty or no text are dropped.
    const texts = Array.isArray(stored) ? stored.filter(each => typeof each === 'string' && each) : []
    return texts.slice(0, most)
  }
  const list = createStore(read())
  onStoredElsewhere(key, () => list.set(read()))
  const keep = (next: readonly string[]) => {
    storage.setJson(key, next)
    list.set(next)
  }
  return {
    get: list.get,
    use: () => useStore(list),
    remember(item: string) {
      // With `most` at 3, choosing b from a, b, c gives b, a, c: it moves up instead of standing
      // twice.
      if (item) keep([item, ...list.get().filter(each => each !== item)].slice(0, most))
    },
    forget: (item: string) => keep(list.get().filter(each => each !== item)),
  }
}
