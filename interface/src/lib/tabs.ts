/*
 * Keeps the ordered list of tabs in a store for the page, backed by storage. What comes from
 * storage, another browser tab or a caller passes through `tidy`, so the store holds known,
 * available tabs without repeats, with `chats` and `settings` among them. Storage is read once on
 * import, and the older switches are consulted last, when the store already exists.
 */
import { showBrowse } from './build-flags'
import { onStoredElsewhere, storage } from './storage/storage'
import { createStore, useStore } from './store'

export const ALL_TABS = ['people', 'calls', 'chats', 'browse', 'space', 'settings'] as const
export type TabName = (typeof ALL_TABS)[number]

/** These can't be taken away. */
export const LOCKED_TABS: ReadonlySet<TabName> = new Set(['chats', 'settings'])
export const DEFAULT_TABS: readonly TabName[] = ['people', 'calls', 'chats', 'browse', 'settings']
export const TAB_LIMIT = ALL_TABS.length
export const AVAILABLE_TABS: readonly TabName[] = ALL_TABS.filter(tab => tab !== 'browse' || showBrowse)

const KEY = 'velmo.tabs.order'
/** Held two switches when the order was fixed. */
const SWITCHES_KEY = 'velmo.tabs'

/** Whatever was stored or asked for as a list that can be shown. */
function tidy(given: unknown): readonly TabName[] {
  const wanted = new Set(Array.isArray(given) ? given : [])
  const list = [...wanted].filter((tab): tab is TabName => AVAILABLE_TABS.includes(tab))
  // Without `settings` the index is -1, so `chats` goes to the front: `calls, space` becomes
  // `chats, calls, space`, and `settings` is then added at the end.
  if (!list.includes('chats')) list.splice(Math.max(0, list.indexOf('settings')), 0, 'chats')
  if (!list.includes('settings')) list.push('settings')
  return list
}

const read = () => storage.getJson<unknown>(KEY, null)
const stored = read()
const tabs = createStore(tidy(stored || DEFAULT_TABS))
onStoredElsewhere(KEY, () => tabs.set(tidy(read() || DEFAULT_TABS)))

/** The tabs that the person sees, in their order. */
export const getTabs = tabs.get
export const useTabs = () => useStore(tabs)

export function setTabs(next: readonly TabName[]) {
  const list = tidy(next)
  storage.setJson(KEY, list)
  tabs.set(list)
}

export const resetTabs = () => setTabs(DEFAULT_TABS)

const switches = storage.getJson<{ browse?: unknown; space?: unknown } | null>(SWITCHES_KEY, null)
// Any order that could be parsed wins over the switches, even an object that `tidy` reduces to the
// locked tabs.
if (!stored && switches && typeof switches === 'object') {
  const { browse, space } = switches
  const optional = [browse === true && 'browse', space === true && 'space'] as const
  setTabs(['people', 'calls', 'chats', ...optional.filter(tab => tab !== false), 'settings'])
}
