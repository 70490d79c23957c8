const RETRIES = 3

/** `chars` are needed for what is to be stored under `key`. */
type Evictor = (chars: number, key: string) => boolean

const evictors: Evictor[] = []
let evicting = false

/** Registers a cache's owner: it frees some of its own data and answers whether it freed any. */
export function onMakeRoom(evictor: Evictor) {
  evictors.push(evictor)
}

/** Frees space through the first evictor that has something to give. */
export function makeRoom(chars = 1, key = ''): boolean {
  if (evicting) return false
  evicting = true
  try {
    return evictors.some(evict => evict(chars, key))
  } finally {
    evicting = false
  }
}

/** Null in a page without storage; throws where the browser refuses access. */
const page = () => (typeof localStorage === 'undefined' ? null : localStorage)

/** What a person wrote and found no room, for as long as the page lives. It reads like all the rest. */
const held = new Map<string, string>()
// What another tab has stored since is newer. Whoever only tells of a change names no area.
globalThis.addEventListener?.('storage', ({ key, storageArea }) => storageArea && held.delete(key!))

/** Throws where `get` would answer nothing because the storage can't be read. */
const mustGet = (key: string): string | null => held.get(key) ?? page()?.getItem(key) ?? null

function get(key: string): string | null {
  try {
    return mustGet(key)
  } catch {
    return null
  }
}

function set(key: string, text: string): boolean {
  for (let failures = 0; ; ) {
    try {
      page()?.setItem(key, text)
      held.delete(key)
      return true
    } catch {
      failures += 1
      if (failures > RETRIES || !makeRoom(key.length + text.length - storedChars(key), key)) return false
    }
  }
}

export function storedChars(key: string): number {
  try {
    return page()?.getItem(key)?.length ?? 0
  } catch {
    return 0
  }
}

const hold = (key: string, text: string) => Boolean(held.set(key, text))

function letGo(prefix: string) {
  for (const key of held.keys()) if (key.startsWith(prefix)) held.delete(key)
}

function remove(key: string) {
  held.delete(key)
  try {
    page()?.removeItem(key)
  } catch {
    // Nothing to remove from a storage that can't be reached.
  }
}

function getJson<T>(key: string, fallback: T): T {
  const text = get(key)
  if (!text) return fallback
  try {
    return JSON.parse(text) as T
  } catch {
    return fallback
  }
}

const setJson = (key: string, value: unknown) => set(key, JSON.stringify(value))

/** Every key in the page's storage; null where there is none or the browser refuses access. */
export function pageKeys(): string[] | null {
  try {
    const all = page()
    const stored = all && Array.from({ length: all.length }, (_, i) => all.key(i) ?? '')
    return stored && [...new Set([...stored, ...held.keys()])]
  } catch {
    return null
  }
}

export const storage = { get, mustGet, set, hold, letGo, remove, getJson, setJson }

/** Whether so much more finds room as things are. */
export function hasRoom(chars: number): boolean {
  const key = 'velmo.room'
  try {
    page()?.setItem(key, 'x'.repeat(chars))
    return true
  } catch {
    return false
  } finally {
    remove(key)
  }
}

/** Tells when another tab has changed the key. */
export const onStoredElsewhere = (key: string, tell: () => void) =>
  onAnyStoredElsewhere(changed => {
    if (changed === key || changed === null) tell()
  })

/** Whoever hears of other tabs' changes hears of this one as well. */
export const tellStored = (key: string) => globalThis.dispatchEvent?.(new StorageEvent('storage', { key }))

/** Null: the storage was emptied. */
export function onAnyStoredElsewhere(tell: (key: string | null) => void): () => void {
  const hear = ({ key }: StorageEvent) => tell(key)
  globalThis.addEventListener?.('storage', hear)
  return () => globalThis.removeEventListener?.('storage', hear)
}

/** Prepares a storage that keeps its own books; the page's storage needs nothing. */
export function tuneStorage() {}

export const durably = <T>(run: () => T): T => run()

/** Null: the storage can't tell, so callers walk the page's keys themselves. */
export const storageKeys = (): string[] | null => null

export const storageChars = (_prefix: string): number | null => null

tuneStorage()
