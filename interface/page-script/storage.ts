import { readRecord } from './reading'

const PARAMS = '__velmoWebAppParams'
const PREFIX = '__velmoCloud:'

/** What the page was launched with. A link inside the page loses it from the address, so it is kept for the tab. */
export function launchParams(given: Record<string, string>): Record<string, string> {
  // Where the browser denies storage, merely reading `sessionStorage` throws.
  try {
    if (!Object.hasOwn(given, 'tgWebAppData'))
      return readRecord(sessionStorage.getItem(PARAMS)) as Record<string, string>
    sessionStorage.setItem(PARAMS, JSON.stringify(given))
  } catch {}
  return given
}

type Told<T> = ((error: string | null, result?: T) => void) | undefined

function answer<T>(told: Told<T>, work: (store: Storage) => T) {
  let result: T
  try {
    result = work(localStorage)
  } catch {
    told?.('STORAGE_FAILED')
    return
  }
  told?.(null, result)
}

const read = (store: Storage, key: string) => store.getItem(PREFIX + key) ?? ''

export const cloudStorage = {
  setItem: (key: string, value: unknown, told?: Told<boolean>) =>
    answer(told, store => {
      store.setItem(PREFIX + key, String(value))
      return true
    }),
  getItem: (key: string, told?: Told<string>) => answer(told, store => read(store, key)),
  getItems: (keys: string[], told?: Told<Record<string, string>>) =>
    answer(told, store => Object.fromEntries(keys.map(key => [key, read(store, key)]))),
  removeItem: (key: string, told?: Told<boolean>) => cloudStorage.removeItems([key], told),
  removeItems: (keys: string[], told?: Told<boolean>) =>
    answer(told, store => {
      for (const key of keys) store.removeItem(PREFIX + key)
      return true
    }),
  getKeys: (told?: Told<string[]>) =>
    answer(told, store =>
      Object.keys(store)
        .filter(key => key.startsWith(PREFIX))
        .map(key => key.slice(PREFIX.length)),
    ),
}
