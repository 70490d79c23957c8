import { isComposing } from '@/lib/keys'
import { onAccountLeft } from './messenger/account-scope'
import { createStore, useStore } from './store'
import { later } from './timers'

/** `search`: into the search field. `story`: add one. */
export type DeskSignal = 'search' | 'story'

// The bar across the top of a wide window is not part of the chats tab, but its search is.
const listeners = new Set<(signal: DeskSignal) => void>()

/** Answers whether anybody listens: nothing is kept for those who come later. */
export function sendDeskSignal(signal: DeskSignal): boolean {
  for (const listener of [...listeners]) listener(signal)
  return listeners.size > 0
}

export function onDeskSignal(listener: (signal: DeskSignal) => void): () => void {
  const own = (signal: DeskSignal) => listener(signal)
  listeners.add(own)
  return () => void listeners.delete(own)
}

/** In the search field: `first` opens the first result, `list` leads into the results. */
export type SearchKey = 'first' | 'list'
const keyListeners = new Set<(key: SearchKey) => void>()

export function onSearchKey(listener: (key: SearchKey) => void): () => void {
  keyListeners.add(listener)
  return () => void keyListeners.delete(listener)
}

const KEYS: Record<string, SearchKey> = { Enter: 'first', ArrowDown: 'list' }

type FieldKey = Pick<KeyboardEvent, 'key' | 'keyCode' | 'isComposing' | 'preventDefault'>

/** What keys do in the field that the chats are searched with, whichever of the two that is. */
export function searchByKey(event: FieldKey): void {
  const key = KEYS[event.key]
  if (isComposing(event) || !(key || (event.key === 'Escape' && query.get()))) return
  event.preventDefault()
  if (key) tellKey(key)
  else query.set('')
}

function tellKey(key: SearchKey) {
  for (const listener of [...keyListeners]) listener(key)
}

/** The keyboard goes on in the list of chats, once that shows them all again. */
export function endSearch() {
  query.set('')
  later(0, () => tellKey('list'))
}

const query = createStore('')
onAccountLeft(() => query.set(''))

/** What the chats are searched for. The bar's field and the list's own take turns, so they share the text. */
export const useDeskQuery = () => useStore(query)
export const sendDeskQuery = query.set
