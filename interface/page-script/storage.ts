import { readRecord } from './reading'

const PARAMS = '__velmoWebAppParams'
const PREFIX = '__velmoCloud:'

/** Where the browser denies storage, links to the page's own site carry the launch data along. */
function carryByLinks({ defaultPrevented, target }: MouseEvent) {
  const link = target instanceof Element ? target.closest('a') : null
  const stays = link && !link.target && !link.hash && link.origin === location.origin
  if (stays && !defaultPrevented) link.hash = location.hash
}

/** What the page was launched with. A link inside the page loses it from the address, so it is kept for the tab. */
export function launchParams(given: Record<string, string>): Record<string, string> {
  const isLaunch = Object.hasOwn(given, 'tgWebAppData')
  // Denied storage throws as soon as `sessionStorage` is read.
  try {
    if (!isLaunch) return readRecord(sessionStorage.getItem(PARAMS)) as Record<string, string>
    sessionStorage.setItem(PARAMS, JSON.stringify(given))
  } catch {
    if (isLaunch) window.addEventListener('click', carryByLinks)
  }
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
