import { readRecord } from './reading'

const PARAMS = '__velmoWebAppParams'
const PREFIX = '__velmoCloud:'

/** Where the browser denies storage, whatever leads to another page of the same site carries the launch data along. */
function carryAlong() {
  const { hash } = location
  /** Null: it leads elsewhere, or has a fragment of its own. */
  function carried(address: string) {
    const url = new URL(address, location.href)
    if (url.origin !== location.origin || url.hash) return null
    url.hash = hash
    return url.href
  }
  window.addEventListener('click', ({ defaultPrevented, target }) => {
    const link = target instanceof Element ? target.closest('a') : null
    if (link?.href && !link.target && !defaultPrevented) link.href = carried(link.href) ?? link.href
  })
  window.addEventListener('submit', ({ defaultPrevented, target }) => {
    const form = target as HTMLFormElement
    const action = form.getAttribute('action') || location.href.split('#')[0]!
    if (!defaultPrevented) form.setAttribute('action', carried(action) ?? action)
  })
  window.navigation?.addEventListener('navigate', event => {
    const { cancelable, destination, formData, downloadRequest, navigationType } = event
    const goes = navigationType === 'push' || navigationType === 'replace'
    if (!cancelable || !goes || destination.sameDocument || formData || downloadRequest !== null) return
    const address = carried(destination.url)
    if (!address) return
    event.preventDefault()
    if (navigationType === 'replace') location.replace(address)
    else location.assign(address)
  })
}

/** What the page was launched with. A link inside the page loses it from the address, so it is kept for the tab. */
export function launchParams(given: Record<string, string>): Record<string, string> {
  const isLaunch = Object.hasOwn(given, 'tgWebAppData')
  // Denied storage throws as soon as `sessionStorage` is read.
  try {
    if (!isLaunch) return readRecord(sessionStorage.getItem(PARAMS)) as Record<string, string>
    sessionStorage.setItem(PARAMS, JSON.stringify(given))
  } catch {
    if (isLaunch) carryAlong()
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
