const RETRIES = 3

type Evictor = () => boolean

const evictors: Evictor[] = []
let evicting = false

/** Registers a cache's owner: it frees some of its own data and answers whether it freed any. */
export function onMakeRoom(evictor: Evictor) {
  evictors.push(evictor)
}

/** Frees space through the first evictor that has something to give. */
export function makeRoom(): boolean {
  if (evicting) return false
  evicting = true
  try {
    return evictors.some(evict => evict())
  } finally {
    evicting = false
  }
}

/** Null in a page without storage; throws where the browser refuses access. */
const page = () => (typeof localStorage === 'undefined' ? null : localStorage)

/** Throws where `get` would answer nothing because the storage can't be read. */
const mustGet = (key: string): string | null => page()?.getItem(key) ?? null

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
      return true
    } catch {
      failures += 1
      if (failures > RETRIES || !makeRoom()) return false
    }
  }
}

function remove(key: string) {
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
    return all && Array.from({ length: all.length }, (_, i) => all.key(i) ?? '')
  } catch {
    return null
  }
}

export const storage = { get, mustGet, set, remove, getJson, setJson }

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
